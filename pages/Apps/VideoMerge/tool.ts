import { mdiClockOutline, mdiCogOutline, mdiMerge, mdiPlayOutline, mdiVideoOutline } from '@mdi/js'
import FilesSelector from '../../../app/components/FilesSelector.vue'
import { translate } from '../../../app/lang'
import { videoMergeNode as node } from './node'
import { videoMerge as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { lines, player, tags, videoTags } from '../../../app/tool/show'
import { describeTransition, effects, hasTransition } from './transition'

export const videoMerge = defineTool({
  runner,
  node,
  icon: mdiMerge,
  color: '#dc2626',
  titleKey: 'app.videoMerge',
  descriptionKey: 'app.videoMergeDesc',
  page: {
    title: 'app.videoMergeTitle',
    description: 'app.videoMergeDesc',
    guide: ['app.stepSelectFile', 'app.stepSetMergeMode', 'app.stepMergeProcess'],
  },
  inputs: {
    videos: {
      icon: mdiVideoOutline,
      label: 'app.videoFile',
      accept: ['mp4', 'avi', 'mov', 'mkv'],
      control: FilesSelector,
      start: [],
      atLeast: 2,
      missing: 'error.atLeastTwoVideos',
    },
  },
  taskTitle: ({ videos }) => `${$mapi.file.pathToName(videos[0], false)}_merge`,
  params: {
    transitionEffect: {
      type: 'select',
      icon: mdiPlayOutline,
      label: 'app.transitionEffect',
      caption: 'app.transitionEffect',
      start: 'none',
      options: Object.entries(effects).map(([value, label]) => ({ value, label })),
    },
    transitionDuration: {
      type: 'inputNumber',
      icon: mdiClockOutline,
      label: 'app.transitionDuration',
      caption: 'app.transitionDuration',
      start: 500,
      min: 100,
      max: 5000,
      step: 100,
      unit: 'ms',
      when: ({ transitionEffect }) => hasTransition(transitionEffect),
      isAlwaysGiven: true,
    },
  },
  card: [
    {
      step: 'Prepare',
      icon: mdiVideoOutline,
      label: 'app.parseFile',
      show: ({ job }) => lines(...job.Prepare.videos.map(videoTags)),
    },
    {
      step: 'Config',
      icon: mdiCogOutline,
      label: 'app.mergeConfig',
      show: ({ ask }) => tags(`${translate('app.videoCount')} ${ask.videos?.length ?? 0}`, ...describeTransition(ask)),
    },
    { step: 'Render', icon: mdiVideoOutline, label: 'app.videoRender', show: ({ job }) => player(job.Render.file) },
  ],
  timeAtWorkOnly: true,
})
