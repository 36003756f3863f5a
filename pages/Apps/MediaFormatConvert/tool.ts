/*
 * Describes the page that turns one media file into another format, from choosing the file to
 * playing the new one. The cards follow the runner's steps: Prepare supplies the facts of the
 * source, the ask supplies the settings, and Convert supplies the file. `usual` looks up the
 * option that belongs to the target format and gives an empty object if the list has none.
 */
import { mdiCogOutline, mdiFileOutline, mdiSwapHorizontal, mdiTransfer } from '@mdi/js'
import { translate } from '../../../app/lang'
import { mediaFormatConvertNode as node } from './node'
import { mediaFormatConvert as runner } from './runner'
import { defineTool } from '../../../app/tool/defineTool'
import { player, tags, videoTags } from '../../../app/tool/show'
import { describeFormat, mediaFormatOptions } from './format'
import FormatForm from './FormatForm.vue'

export const mediaFormatConvert = defineTool({
  runner,
  node,
  icon: mdiTransfer,
  color: '#2563eb',
  titleKey: 'app.mediaFormatConvert',
  descriptionKey: 'app.mediaFormatConvertDesc',
  page: {
    title: 'app.mediaFormatTitle',
    description: 'app.mediaFormatDesc',
    guide: ['app.stepSelectMedia', 'app.stepSetFormat', 'app.stepConvertMedia'],
  },
  inputs: {
    media: {
      icon: mdiFileOutline,
      label: 'app.mediaFile',
      accept: ['mp4', 'mp3', 'wav', 'mov', 'avi', 'mkv', 'flac', 'ogg', 'aac'],
      missing: 'error.selectMediaFile',
    },
  },
  form: FormatForm,
  // Not every format can hold what the first one holds.
  usual: ({ targetFormat }) => mediaFormatOptions.find(({ format }) => format === targetFormat) ?? {},
  card: [
    {
      step: 'Prepare',
      icon: mdiFileOutline,
      label: 'app.parseMedia',
      // A source with a picture gets the tags of a video even if only its sound is wanted, because
      // the runner sets `isVideo` by the source. For a sound, a duration of 12.34 reads as 12.3.
      show: ({ job: { Prepare } }) =>
        Prepare.isVideo
          ? videoTags(Prepare)
          : tags(
              translate('app.durationSeconds', { value: Prepare.duration.toFixed(1) }),
              `${translate('app.channels')} ${Prepare.audioChannels}`,
              `${translate('app.sampleRate')} ${Prepare.audioSampleRate} Hz`,
            ),
    },
    {
      step: 'Config',
      icon: mdiCogOutline,
      label: 'app.formatConfig',
      // Config leaves no result in the job, so this card reads the ask itself.
      show: ({ ask }) => tags(...describeFormat(ask)),
    },
    {
      step: 'Convert',
      icon: mdiSwapHorizontal,
      label: 'app.formatConvert',
      show: ({ job }) => player(job.Convert.file),
    },
  ],
})
