/** The icon in the desktop's tray, offered over the session bus as StatusNotifierItem with its menu. */
import { sessionBus, type SessionBus } from './dbus'
import type { Picture } from './native'
import type { TrayOption } from './types'

const watcher = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
}

/** Whether the user can find the icon now. */
export let hasTray = false

export async function showTray(option: TrayOption, id: string, picture: Picture): Promise<void> {
  const bus = await sessionBus()
  offerItem(bus, option, id, picture)
  offerMenu(bus, option.menu)

  async function register() {
    await bus.call({ ...watcher, member: 'RegisterStatusNotifierItem', signature: 's', body: [bus.name] })
    hasTray = true
  }
  // A panel that starts later, or again, has to be told again.
  await bus.onSignal(
    { path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus', member: 'NameOwnerChanged' },
    ([name, , owner]) => {
      if (name !== watcher.destination) return
      hasTray = false
      if (owner) register().catch(() => {})
    },
  )
  await register()
}

function offerItem(bus: SessionBus, { tooltip, click }: TrayOption, id: string, picture: Picture) {
  const icon = [[picture.width, picture.height, alphaFirst(picture.rgba)]]
  bus.offer(
    '/StatusNotifierItem',
    {
      name: 'org.kde.StatusNotifierItem',
      methods: { Activate: ['ii', ''], SecondaryActivate: ['ii', ''], ContextMenu: ['ii', ''], Scroll: ['is', ''] },
      properties: {
        Category: 's',
        Id: 's',
        Title: 's',
        Status: 's',
        IconName: 's',
        IconPixmap: 'a(iiay)',
        ToolTip: '(sa(iiay)ss)',
        ItemIsMenu: 'b',
        Menu: 'o',
      },
    },
    {
      Category: 'ApplicationStatus',
      Id: id,
      Title: tooltip,
      Status: 'Active',
      IconName: '',
      IconPixmap: icon,
      ToolTip: ['', [], tooltip, ''],
      ItemIsMenu: !click,
      Menu: '/Menu',
      Activate: () => click?.(),
      SecondaryActivate() {},
      ContextMenu() {},
      Scroll() {},
    },
  )
}

function offerMenu(bus: SessionBus, menu: TrayOption['menu']) {
  /** Entry 0 is the menu itself, the others follow from 1 on. */
  const entry = (at: number) => [
    ['label', ['s', menu[at - 1]!.label]],
    ['enabled', ['b', true]],
    ['visible', ['b', true]],
  ]
  const entries = menu.map((_, at) => ['(ia{sv}av)', [at + 1, entry(at + 1), []]])
  const choose = (at: number, event: string) => {
    if (event === 'clicked') menu[at - 1]?.click()
  }
  bus.offer(
    '/Menu',
    {
      name: 'com.canonical.dbusmenu',
      methods: {
        GetLayout: ['iias', 'u(ia{sv}av)'],
        GetGroupProperties: ['aias', 'a(ia{sv})'],
        GetProperty: ['is', 'v'],
        Event: ['isvu', ''],
        EventGroup: ['a(isvu)', 'ai'],
        AboutToShow: ['i', 'b'],
        AboutToShowGroup: ['ai', 'aiai'],
      },
      properties: { Version: 'u', TextDirection: 's', Status: 's', IconThemePath: 'as' },
    },
    {
      Version: 3,
      TextDirection: 'ltr',
      Status: 'normal',
      IconThemePath: [],
      GetLayout: (parent: number) => [
        1,
        parent ? [parent, entry(parent), []] : [0, [['children-display', ['s', 'submenu']]], entries],
      ],
      GetGroupProperties: (ids: number[]) =>
        (ids.length ? ids : menu.map((_, at) => at + 1)).filter(Boolean).map(at => [at, entry(at)]),
      GetProperty: (at: number, name: string) => entry(at).find(([key]) => key === name)?.[1] ?? ['s', ''],
      Event: choose,
      EventGroup: (events: [number, string][]) => {
        for (const [at, event] of events) choose(at, event)
        return []
      },
      AboutToShow: () => false,
      AboutToShowGroup: () => [[], []],
    },
  )
}

function alphaFirst(rgba: Buffer) {
  const argb = Buffer.alloc(rgba.length)
  for (let at = 0; at < rgba.length; at += 4) {
    argb[at] = rgba[at + 3]!
    rgba.copy(argb, at + 1, at, at + 3)
  }
  return argb
}
