/** The lines of the timeline, what is selected there, and every way to put something on them. */
import { defineStore } from 'pinia'
import { computed, ref, watch } from 'vue'
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { FileUtil, mediaAddress } from '../lib/file'
import { StorageUtil } from '../lib/pageStorage'
import { StringUtil } from '../lib/text'
import type { Watch } from '../task/ffmpeg/run'
import { AudioClipDecoder } from './decoder/AudioClipDecoder'
import type { ClipSource } from './decoder/clips'
import { ImageClipDecoder } from './decoder/ImageClipDecoder'
import { VideoClipDecoder } from './decoder/VideoClipDecoder'
import { fitToCanvas, withRectangles } from './geometry'
import { createItem, restoreItem, splitVideo } from './item'
import { allItems, placeItem, removeItem } from './lines'
import { useVideoEditorPageState } from './pageState'
import { useVideoEditorPlayerState } from './playerState'
import type { TrackItem, TrackItemOption, TrackItemSource, TrackLineData, VideoEditorProject } from './project'
import type { Snap } from './snap'
import { selectorFrameSource, type SelectorFrame } from './selectorFrames'

type MediaType = 'video' | 'audio' | 'image'

const decoders = { video: VideoClipDecoder, audio: AudioClipDecoder, image: ImageClipDecoder }

const fileTypes: Record<string, [type: MediaType, format: string]> = {
  mp4: ['video', 'video/mp4'],
  mov: ['video', 'video/quicktime'],
  mp3: ['audio', 'audio/mpeg'],
  wav: ['audio', 'audio/wav'],
  png: ['image', 'image/png'],
  jpg: ['image', 'image/jpeg'],
  gif: ['image', 'image/gif'],
  svg: ['image', 'image/svg+xml'],
}

function typeOfFile(path: string) {
  const type = fileTypes[FileUtil.getExt(path)]
  if (!type) throw new Fault(translate('videoEditor.unsupportedFile'))
  return type
}

async function fileSource(path: string, type: MediaType): Promise<TrackItemSource> {
  if (!(await $mapi.file.exists(path))) throw new Fault(`FileNotFound: ${path}`)
  const extension = FileUtil.getExt(path)
  const format = fileTypes[extension]?.[1] ?? `${type}/${extension}`
  return { url: mediaAddress(path), name: FileUtil.getBaseName(path, true), format }
}

const scaleKey = 'VideoEditor.TrackScale'

export const useVideoEditorTrackStore = defineStore('videoEditorTrackStore', () => {
  const player = useVideoEditorPlayerState()
  const page = useVideoEditorPageState()

  const trackList = ref<TrackLineData[]>([])
  /** The end of the last item. */
  const frameCount = computed(() => Math.max(0, ...allItems(trackList.value).map(({ end }) => end)))
  const selectedId = ref('')
  const selectResource = computed(() => allItems(trackList.value).find(({ id }) => id === selectedId.value))
  const trackScale = ref(StorageUtil.getNumber(scaleKey, 60))
  watch(trackScale, scale => StorageUtil.set(scaleKey, scale))

  /** Puts an item where there is room for it, and selects it. */
  function addTrack(item: TrackItem) {
    placeItem(trackList.value, item)
    if (!item.option.locked) selectedId.value = item.id
  }

  /** Videos and pictures are as large as the canvas allows. */
  function addNew(type: TrackItem['type'], source: TrackItemSource, option: TrackItemOption = {}) {
    const item = createItem(type, { start: player.frameIndex, ...source }, option)
    if (item.type === 'video' || item.type === 'image') fitToCanvas(item, player.canvas, option.initScale)
    addTrack(item)
  }

  /** A file is given by its path. A picture lasts as long as its source says, anything else as long as it is. */
  const addMedia =
    (type: MediaType) =>
    async (
      given: TrackItemSource,
      from?: string | ClipSource['stream'],
      option: TrackItemOption = {},
      watch?: Watch,
    ) => {
      const file = typeof from === 'string' ? await fileSource(from, type) : { stream: from }
      const source = { ...given, ...file, id: given.id || StringUtil.random(32) }
      const { duration, width, height } = (await decoders[type].decode({ ...source, watch })).meta
      const seconds = Math.round(duration)
      const measured = { width, height, duration: type === 'image' ? given.duration || seconds : seconds }
      watch?.signal?.throwIfAborted()
      addNew(type, { ...source, ...measured }, option)
    }

  /** In an output of another size videos and pictures are fitted anew. */
  function setSetting(setting: VideoEditorProject['setting']) {
    const { width, height } = player.setting
    player.setting = { ...setting }
    if (setting.width === width && setting.height === height) return
    for (const item of allItems(trackList.value))
      if (item.type === 'video' || item.type === 'image') fitToCanvas(item, player.canvas)
  }

  const addVideoTrack = addMedia('video')
  const addAudioTrack = addMedia('audio')
  const addImageTrack = addMedia('image')
  const add = { video: addVideoTrack, audio: addAudioTrack, image: addImageTrack }

  return {
    trackList,
    selectedId,
    /** The stretch of the timeline that is in sight, in pixels. */
    sight: ref({ left: 0, width: 0 }),
    /** What a dragged item is near to. */
    snaps: ref<Snap[]>([]),
    selectResource,
    frameCount,
    /** How large the timeline is drawn, from 0 to 100 in steps of 10. */
    trackScale,
    addTrack,
    addVideoTrack,
    addAudioTrack,
    addImageTrack,
    addTextTrack: (source: TrackItemSource, option?: TrackItemOption) => addNew('text', source, option),

    addTrackFromPath: async (source: TrackItemSource, path: string, option?: TrackItemOption) =>
      add[typeOfFile(path)[0]](source, path, option),

    /** For a file that the user has chosen in the page. */
    async addTrackFromFile(source: TrackItemSource, file: File, option?: TrackItemOption) {
      const [type, format] = typeOfFile(file.name)
      await add[type]({ ...source, name: file.name, format, url: URL.createObjectURL(file) }, undefined, option)
    },

    /** A frame has the shape of the canvas until the user changes it. */
    addTrackFromBuildIn(source: TrackItemSource, kind: SelectorFrame, option?: TrackItemOption) {
      const { width, height } = player.canvas
      const shape = width > height ? { scaleX: (width / height) * 100 } : { scaleY: (height / width) * 100 }
      const duration = kind === 'RectSelector' ? page.option.defaultRectSelectorDuration : undefined
      addNew('image', { ...shape, duration, ...source, ...selectorFrameSource(kind) }, option)
    },

    /** What is locked cannot be selected. */
    selectTrackById(id: string) {
      if (allItems(trackList.value).some(item => item.id === id && !item.option.locked)) selectedId.value = id
    },

    /** Moves the play head, within what there is to see. */
    seek(frame: number) {
      player.frameIndex = Math.min(Math.max(0, frame), frameCount.value)
    },

    /** Divides the selected video at the play head. */
    splitSelected() {
      const item = selectResource.value
      const { frameIndex } = player
      if (item?.type === 'video' && item.start < frameIndex && frameIndex < item.end)
        addTrack(splitVideo(item, frameIndex))
    },

    removeSelected() {
      removeItem(trackList.value, selectedId.value)
      selectedId.value = ''
    },

    setSetting,

    getData: (): VideoEditorProject => ({
      setting: { ...player.setting },
      tracks: withRectangles(trackList.value, player.canvas, player.setting),
    }),

    /** Takes the place of what is there once everything can be shown. No tracks leave it as it is. */
    async setData({ setting, tracks = [] }: Partial<VideoEditorProject>) {
      if (setting) setSetting(setting)
      if (!tracks.length) return
      for (const { source, type } of allItems(tracks))
        if (type !== 'text') await decoders[type].decode({ ...source, id: source.id! })
      trackList.value = tracks.map(({ type, list }) => ({
        type,
        main: type === 'video' || type === 'audio',
        list: list.map(restoreItem),
      }))
      selectedId.value = ''
    },

    reset() {
      trackList.value = []
      selectedId.value = ''
      for (const decoder of Object.values(decoders)) decoder.reset()
    },
  }
})
