/** Commands to begin with. */
import type { TextKey } from '../../../app/lang'

export const presets: Record<string, { title: TextKey; commands: string[] }> = {
  extractAudio: {
    title: 'app.presetExtractAudio',
    commands: ['-i', '{input1:mp4}', '-q:a', '0', '-map', 'a', '{output1:mp3}'],
  },
  // A copied picture would begin only at a key frame; encoded with the 10 bit of new phones, others could not play it.
  trimVideo: {
    title: 'app.presetTrimVideo',
    commands: ['-i', '{input1:mp4}', '-ss', '00:00:10', '-to', '00:00:20', '-pix_fmt', 'yuv420p', '{output1:mp4}'],
  },
}
