/** How a file can be shown, by its name. */
import { FileUtil } from '../../lib/file'

const kinds = {
  image: 'jpg jpeg png gif bmp webp',
  video: 'mp4 webm ogg mov avi mkv',
  audio: 'mp3 wav flac aac m4a',
  text: 'srt txt',
}
type PreviewKind = keyof typeof kinds

/** Nothing when it can only be found in its folder. */
export const previewKind = (file: string) =>
  (Object.keys(kinds) as PreviewKind[]).find(kind => kinds[kind].split(' ').includes(FileUtil.getExt(file)))
