import { mdiMerge } from '@mdi/js'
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

/** Also from the text of a list. One video is as good as none. */
function readVideos(given: string | string[]) {
  let videos: unknown = given
  try {
    if (typeof given === 'string') videos = JSON.parse(given)
  } catch {
    // A single path.
  }
  return Array.isArray(videos) && videos.length > 1 ? videos : []
}
