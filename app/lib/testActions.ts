/** Named actions of the pages, for whoever drives the application from outside. The window offers them as `__test`. */
import { onMounted, onUnmounted } from 'vue'

type Action = (param?: any) => unknown

const actions = new Map<string, Action>()
const errors: string[] = []

/** Until the page is drawn it has no router; the address leads there too. */
let goTo = async (path: string): Promise<unknown> => (location.hash = path)
let readTask = async (_id: number): Promise<unknown> => null

/** A later action of the same name replaces the earlier one. */
export const setAction = (name: string, action: Action) => void actions.set(name, action)

export function unsetAction(names: string | string[]) {
  for (const name of [names].flat()) actions.delete(name)
}

/** The actions of a component, for as long as it is shown. */
export function useTestActions(own: Record<string, Action>) {
  onMounted(() => Object.entries(own).forEach(([name, action]) => setAction(name, action)))
  onUnmounted(() => unsetAction(Object.keys(own)))
}

export const TestActions = {
  setAction,
  unsetAction,
  async callAction(name: string, param?: unknown) {
    const action = actions.get(name)
    if (!action) throw new Error(`[__test] action "${name}" 未注册`)
    // Programs that drive the application can often give null only where they mean nothing.
    return action(param ?? undefined)
  },
  listActions: () => [...actions.keys()],
  navigateTo: async (path: string) => void (await goTo(path)),
  getTask: (id: number) => readTask(id),
  /** What nobody caught, since the page was drawn. */
  getErrors: () => [...errors],
  clearErrors: () => void (errors.length = 0),
}

export const noteError = (text: string) => void errors.push(text)

export function connectTestActions(navigate: typeof goTo, getTask: typeof readTask) {
  goTo = navigate
  readTask = getTask
}
