/** The tools as pages list them. */
import { generalAppList, imageAppList, soundAppList, videoAppList } from '../../pages/Apps'
import type { TextKey } from '../lang'
import type { OwnPage, Tool } from './defineTool'

/** As the Tool page lists them. */
export const appGroups: { title: TextKey; apps: (Tool | OwnPage)[] }[] = [
  { title: 'general.model.group', apps: generalAppList },
  { title: 'tool.soundProcessing', apps: soundAppList },
  { title: 'tool.imageGeneration', apps: imageAppList },
  { title: 'tool.videoProcessing', apps: videoAppList },
]

/** All of them as Home shows them, each with the address of its page. */
export const allAppList = [...soundAppList, ...imageAppList, ...videoAppList, ...generalAppList].map(
  (app: Tool | OwnPage) => ({ ...app, url: `/tool?tab=${app.name}` }),
)

/** Nothing for a tool that has a page of its own. */
export function findTool(biz?: string | null): Tool | undefined {
  const found = allAppList.find(({ name }) => name === biz)
  return found && 'card' in found ? found : undefined
}
