/** What the live server says of its scene. */
import { recordOf, textOf } from '../../contract/data'

interface Size {
  enable: boolean
  width: number
  height: number
}

const emptySize: Size = { enable: false, width: 0, height: 0 }

const empty = {
  id: 'live',
  status: 'stopped',
  statusMsg: '',
  avatar: emptySize,
  video: emptySize,
  audio: { enable: false },
  /** The video that is shown, and the speech that is spoken. */
  videoTitle: '',
  talkTitle: '',
  talkContent: '',
  avatarRtmp: '',
  avatarHls: '',
  videoRtmp: '',
  videoHls: '',
  audioRtmp: '',
  audioHls: '',
  runtime: { avatarVideoFps: 0, videoVideoFps: 0, audioFps: 0 },
}

export type LiveStatus = typeof empty

/** Of a server's answer only what has the form that we know; all else stays empty. */
export const readScene = (scene: unknown): LiveStatus => fill(empty, scene)

function fill<T extends object>(form: T, given: unknown): T {
  const source = recordOf(given)
  const members = Object.entries(form).map(([name, value]) => {
    const found = source[name]
    if (typeof value === 'object') return [name, fill(value, found)]
    if (typeof value === 'string') return [name, textOf(found) || value]
    return [name, typeof found === typeof value ? found : value]
  })
  return Object.fromEntries(members)
}
