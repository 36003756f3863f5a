/** Every tool, a line each, in the groups and the order in which they are listed. */
import { videoSpeed } from '../../pages/Apps/VideoSpeed/tool'
import type { TextKey } from '../lang'
import type { Tool } from './defineTool'

export const videoAppList = [videoSpeed]

export const appGroups: { title: TextKey; apps: Tool[] }[] = [{ title: 'tool.videoProcessing', apps: videoAppList }]

/** With the address of each one's page. */
export const allAppList = appGroups.flatMap(({ apps }) => apps).map(app => ({ ...app, url: `/tool?tab=${app.name}` }))
