/** Videos of people whom a model makes speak. Each is a clip in the hub that is no larger than models need. */
import { ref } from 'vue'
import { Fault } from '../../contract/fault'
import { translate, type TextKey } from '../lang'
import { openTable } from '../lib/table'
import { trimScaleVideo } from '../task/ffmpeg/convert'
import { videoInfo, type VideoProbe } from '../task/ffmpeg/probe'
import type { Watch } from '../task/ffmpeg/run'

export interface VideoTemplateRecord {
  id: number
  name: string
  /** Path in the hub. */
  video: string
  /** Of the clip; nothing is known of old ones. */
  info: Partial<VideoProbe>
}

/** How a library is shown. */
interface Shown {
  title: TextKey
  desc: TextKey
  addTitle: TextKey
  /** Where the user finds it. */
  route: string
  /** Begins the names of its test actions. */
  testPrefix: string
}

/** Seconds of an avatar's clip. Where the speech is longer, models play the clip again. */
const longest = 120

export function createVideoTemplateService(tableName: string, shown: Shown) {
  const table = openTable<VideoTemplateRecord>(tableName, ['id', 'name', 'video', 'info'], ['info'])
  /** Counts the changes, so that whatever lists templates can follow them. */
  const changes = ref(0)

  async function changing<T>(work: Promise<T>) {
    const done = await work
    changes.value++
    return done
  }

  const insert = (template: Omit<VideoTemplateRecord, 'id'>) =>
    changing(table.insert(['name', 'video', 'info'], { ...template }))

  return {
    ...shown,
    changes,
    get: table.get,
    getByName: (name: string) => table.first('name = ?', [name]),
    /** Newest first. */
    list: () => table.select('1 ORDER BY id DESC', []),
    count: () => table.count('1', []),
    update: (id: number, fields: Partial<VideoTemplateRecord>) => changing(table.update(id, { ...fields })),

    delete: ({ id }: Pick<VideoTemplateRecord, 'id'>) => changing(table.remove(id)),

    /** Makes a template of any video, and answers its id. The video itself stays as it is. */
    async add(name: string, path: string, watch?: Watch) {
      // Some other kinds of video can neither be played by the page nor be read by models.
      const extension = /\.mov$/i.test(path) ? 'mov' : 'mp4'
      const clip = await trimScaleVideo(path, { durationMax: longest, extension }, watch)
      try {
        const info = await videoInfo(clip)
        // A photo becomes a film of one picture.
        if (info.duration * info.fps < 2)
          throw new Fault(`${translate('error.videoProcessFailed')}: ${translate('error.onePicture')}`)
        return await insert({ name, video: await $mapi.file.hubSave(clip, { cleanOld: true }), info })
      } finally {
        await $mapi.file.clean([clip])
      }
    },
  }
}

export type VideoTemplateService = ReturnType<typeof createVideoTemplateService>

/** Those who speak in videos. */
export const VideoTemplateService = createVideoTemplateService('data_video_template', {
  title: 'avatar.avatar',
  desc: 'avatar.manage',
  addTitle: 'avatar.addVideo',
  route: '/video?tab=videoTemplate',
  testPrefix: 'VideoTemplate',
})
