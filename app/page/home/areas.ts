/** The areas of work that Home leads to, with what the database counts of each. */
import { mdiBroadcast, mdiToolboxOutline, mdiVideoAccount, mdiWaveform } from '@mdi/js'
import type { TextKey } from '../../lang'
import { DataStorageService } from '../../lib/dataStorage'
import { VideoTemplateService } from '../../avatar/template'
import { TaskService } from '../../task/service'
import { workflowIcon } from '../../workflow/icon'

/** Figures are empty until they are counted. */
export interface Area {
  title: TextKey
  text: TextKey
  icon: string
  color: string
  route: string
  /** The big figures by their label. "Today" is shown as what came on top. */
  figures: TextKey[]
  /** A remark at the right, with its own figure as `count`. */
  remark?: TextKey
  /** Counts the figures, then the remark's; `today` is the second at which the day began. */
  count: (today: number) => Promise<number>[]
}

const rows = async (table: string, since = 0): Promise<number> =>
  (await $mapi.db.first(`SELECT COUNT(*) AS number FROM ${table} WHERE createdAt >= ?`, [since]))!.number

/** Whatever is neither a voice nor an avatar video came from a tool. */
async function toolTasks(since = 0) {
  const [all, ...others] = await Promise.all(
    [null, 'SoundGenerate', 'VideoGen'].map(biz => TaskService.count(biz, since)),
  )
  return Math.max(
    0,
    others.reduce((left, count) => left - count, all),
  )
}

const totalAndToday: TextKey[] = ['dashboard.total', 'dashboard.today']

export const areas = {
  soundGenerate: {
    title: 'home.soundGenerate',
    text: 'intro.modelsSupported',
    icon: mdiWaveform,
    color: '#5b5fe0',
    route: '/video?tab=soundGenerate',
    figures: totalAndToday,
    count: today => [TaskService.count('SoundGenerate'), TaskService.count('SoundGenerate', today)],
  },
  videoGen: {
    title: 'home.videoGen',
    text: 'avatar.audioToVideo',
    icon: mdiVideoAccount,
    color: '#0284c7',
    route: '/video?tab=videoGen',
    figures: totalAndToday,
    remark: 'home.templateCountValue',
    count: today => [TaskService.count('VideoGen'), TaskService.count('VideoGen', today), VideoTemplateService.count()],
  },
  tool: {
    title: 'home.tool',
    text: 'home.toolDesc',
    icon: mdiToolboxOutline,
    color: '#c2760a',
    route: '/tool',
    figures: totalAndToday,
    count: today => [toolTasks(), toolTasks(today)],
  },
  workflow: {
    title: 'home.workflow',
    text: 'home.workflowDesc',
    icon: workflowIcon,
    color: '#0b9a6d',
    route: '/workflow',
    figures: totalAndToday,
    remark: 'home.workflowCountValue',
    count: today => [rows('workflow_log'), rows('workflow_log', today), rows('workflow')],
  },
  live: {
    title: 'home.live',
    text: 'intro.interactionSupport',
    icon: mdiBroadcast,
    color: '#dc4a40',
    route: '/live',
    figures: ['home.avatar', 'home.knowledgeBase'],
    count: () => [rows('live_avatar'), DataStorageService.count('LiveKnowledge')],
  },
} satisfies Record<string, Area>
