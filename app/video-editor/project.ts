/**
 * What the editor holds: lines of the timeline with items on them. All of it is plain data. Times are frames of the
 * editor (`time.ts`); sizes and places are pixels of the preview canvas, counted from its centre.
 */
import type { Rectangle } from '../lib/rectangle'

export interface VideoEditorProject {
  /** Pixels of the output. `fps` is kept for whoever asks, and changes nothing here. */
  setting: { width: number; height: number; fps: number }
  tracks: TrackLineData[]
}

export interface TrackLineData {
  type: TrackItem['type']
  /** Stays when its last item goes. */
  main?: boolean
  /** By start. No two overlap, though one may begin with the frame that ends another. */
  list: TrackItem[]
}

/** What an item is made of. */
export interface TrackItemSource extends Partial<Geometry>, Partial<TextLook> {
  /** Under this id it is decoded. Several items may have the same source. */
  id?: string
  /** Where its bytes can be read again: a file, data or blob address. */
  url?: string
  /** The file's name with its extension. */
  name?: string
  /** A media type, such as "video/mp4". */
  format?: string
  start?: number
  /** Seconds. */
  duration?: number
}

export interface TrackItemOption {
  /** It can only be looked at. */
  locked?: boolean
  /** The picture cannot be moved. */
  positionLocked?: boolean
  /** The picture cannot be scaled. */
  sizeLocked?: boolean
  /** How large it is at first, where 1 fills the canvas. */
  initScale?: number
  /** What the timeline shows of a picture in place of its name. */
  trackerNameType?: 'duration'
}

/** Scales are percents of width and height. */
export interface Geometry {
  centerX: number
  centerY: number
  scaleX: number
  scaleY: number
  width: number
  height: number
}

export interface TextLook {
  content: string
  fontSize: number
  fontFamily: string
  fill: string
  /** Empty for none, as is the ground. */
  stroke: string
  textBackgroundColor: string
}

interface Item {
  id: string
  name: string
  start: number
  end: number
  /** Of video and sound the whole source, of others what is shown. */
  frameCount: number
  format: string
  source: TrackItemSource
  option: TrackItemOption
}

/** Frames that are cut off its source at both ends. `end - start` is what is left. */
interface Trimmed {
  offsetL: number
  offsetR: number
}

interface Seen extends Geometry {
  /** Where it lies in the output. Who reads the project finds it. */
  rect?: Rectangle
}

export type VideoTrackItem = Item & Seen & Trimmed & { type: 'video' }
export type AudioTrackItem = Item & Trimmed & { type: 'audio' }
export type ImageTrackItem = Item & Seen & { type: 'image' }
export type TextTrackItem = Item & Seen & TextLook & { type: 'text' }
export type TrackItem = VideoTrackItem | AudioTrackItem | ImageTrackItem | TextTrackItem
/** What is seen in the preview. */
export type VisibleItem = Exclude<TrackItem, AudioTrackItem>

export const isVisible = (item: TrackItem): item is VisibleItem => item.type !== 'audio'
export const isTrimmed = (item: TrackItem): item is VideoTrackItem | AudioTrackItem => 'offsetL' in item
