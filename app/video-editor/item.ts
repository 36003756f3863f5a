/** Makes items, and divides them. */
import { StringUtil } from '../lib/text'
import { measureTextSize } from './player/text'
import type { TextLook, TrackItem, TrackItemOption, TrackItemSource, VideoTrackItem } from './project'
import { editorFrameRate } from './time'

const defaultDuration = 5

const textLook: TextLook = {
  content: '',
  fontSize: 24,
  fontFamily: 'Arial',
  fill: '#000000',
  stroke: '',
  textBackgroundColor: '',
}

/** Videos and pictures have no size yet: they are fitted to the canvas. */
export function createItem(type: TrackItem['type'], given: TrackItemSource, option: TrackItemOption = {}): TrackItem {
  const id = StringUtil.random(32)
  const source = { ...given, id: given.id || id, duration: given.duration || defaultDuration }
  const { name = '', format = '', start = 0, centerX = 0, centerY = 0, scaleX = 100, scaleY = 100 } = source
  const frameCount = source.duration * editorFrameRate
  const item = { id, name, start, end: start + frameCount, frameCount, format, source, option }
  const geometry = { centerX, centerY, scaleX, scaleY, width: 0, height: 0 }
  const trimmed = { offsetL: 0, offsetR: 0 }
  if (type === 'video') return { type, ...item, ...geometry, ...trimmed }
  if (type === 'audio') return { type, ...item, ...trimmed }
  if (type === 'image') return { type, ...item, ...geometry }
  const { content, fontSize, fontFamily, fill, stroke, textBackgroundColor } = { ...textLook, ...given }
  const look = { content, fontSize, fontFamily, fill, stroke, textBackgroundColor }
  return { type, ...item, name: 'text', format: 'text', ...geometry, ...look, ...measureTextSize(look) }
}

/** A text is as large as its words and its font make it. */
export function changeItem(item: TrackItem, fields: object) {
  Object.assign(item, fields)
  if (item.type === 'text') Object.assign(item, measureTextSize(item))
}

/** Ends a video at a frame within it. The answer is the rest, which looks the same. */
export function splitVideo(item: VideoTrackItem, frame: number): VideoTrackItem {
  const rest = { ...item, id: StringUtil.random(32), start: frame, offsetL: item.offsetL + frame - item.start }
  item.offsetR += item.end - frame
  item.end = frame
  return rest
}

/** An item of a saved project, as it was when it was saved. */
export function restoreItem(saved: TrackItem): TrackItem {
  const item = createItem(saved.type, saved.source, saved.option)
  const isKept = (name: string) => name in item && !['id', 'type', 'name', 'format', 'source', 'option'].includes(name)
  return Object.assign(item, Object.fromEntries(Object.entries(saved).filter(([name]) => isKept(name))))
}
