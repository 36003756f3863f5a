import { mdiMerge } from '@mdi/js'
import { jsonOf } from '../../../contract/data'
import { videoMerge as runner } from './runner'
import { defineFunctionNode } from '../../../app/workflow/functionNode'
import { describeTransition } from './transition'

export const videoMergeNode = defineFunctionNode({
  runner,
  title: 'workflow.videoMergeTitle',
  description: 'workflow.videoMergeDesc',
  icon: mdiMerge,
  inputs: { Videos: { type: 'files', ask: 'videos', accept: ['mp4', 'avi', 'mov', 'mkv'], read: readVideos } },
  settings: { transitionEffect: 'fade', transitionDuration: 500 },
  required: { videos: 'workflow.errorAtLeastTwoVideos' },
  outputs: { Video: { from: 'video', accept: ['mp4'] } },
  settingsTitle: 'app.videoMergeTitle',
  describe: describeTransition,
})

/** There is nothing to join in fewer than two. */
function readVideos(given: unknown) {
  const videos = pathsIn(given)
  return videos.length > 1 ? videos : []
}

/** A list may hold the lists that other nodes have made, each of them as a text, too. */
function pathsIn(given: unknown): string[] {
  const list = Array.isArray(given) ? given : jsonOf(given)
  if (Array.isArray(list)) return list.flatMap(pathsIn)
  return typeof given === 'string' && given ? [given] : []
}
