/** Videos of people whom a model makes speak. Each is a clip in the hub that is no larger than models need. */
import { ref } from 'vue'
import { openTable } from '../lib/table'
import { trimScaleVideo } from '../task/ffmpeg/convert'
import { videoInfo, type VideoProbe } from '../task/ffmpeg/probe'
import type { Watch } from '../task/ffmpeg/run'

export interface VideoTemplateRecord {
  id: number
  name: string
  /** Path in the hub. The file belongs to the template. */
  video: string
  /** Of the clip; nothing is known of old ones. */
  info: Partial<VideoProbe>
}

const table = openTable<VideoTemplateRecord>('data_video_template', ['id', 'name', 'video', 'info'], ['info'])

/** Counts the changes, so that whatever lists templates can follow them. */
export const templateChanges = ref(0)

async function changing<T>(work: Promise<T>) {
  const done = await work
  templateChanges.value++
  return done
}

export const VideoTemplateService = {
  tableName: table.name,
  get: table.get,
  getByName: (name: string) => table.first('name = ?', [name]),
  /** Newest first. */
  list: () => table.select('1 ORDER BY id DESC', []),
  count: () => table.count('1', []),
  insert: (template: Omit<VideoTemplateRecord, 'id'>) =>
    changing(table.insert(['name', 'video', 'info'], { ...template })),
  update: (id: number, fields: Partial<VideoTemplateRecord>) => changing(table.update(id, { ...fields })),

  /** The row first: a template without its clip would be worse than a clip without its template. */
  async delete({ id, video }: Pick<VideoTemplateRecord, 'id' | 'video'>) {
    await changing(table.remove(id))
    if (video && (await $mapi.file.exists(video))) await $mapi.file.hubDelete(video)
  },
}

/** Seconds. Models begin anew when the speech is longer. */
const longest = 120

/** Makes a template of any video, and answers its id. The video itself stays as it is. */
export async function addVideoTemplate(name: string, path: string, watch?: Watch) {
  // Of other kinds some cannot be played here, nor be read by models.
  const extension = /\.mov$/i.test(path) ? 'mov' : 'mp4'
  const clip = await trimScaleVideo(path, { durationMax: longest, extension }, watch)
  try {
    const info = await videoInfo(clip)
    return await VideoTemplateService.insert({ name, video: await $mapi.file.hubSave(clip, { cleanOld: true }), info })
  } finally {
    await $mapi.file.clean([clip])
  }
}
