/** What the cards of tasks that speak have in common. */
import { mdiAccountVoice, mdiServerOutline } from '@mdi/js'
import { h } from 'vue'
import ServerNameVersion from '../components/task/ServerNameVersion.vue'
import TextTruncateView from '../components/TextTruncateView.vue'
import type { TextKey } from '../lang'
import type { ModelFormValue, SoundGenerateFormValue } from '../model/value'
import SoundGenerateFormViewBody from '../voice/SoundGenerateFormViewBody.vue'
import type { TaskRecord } from '../task/row'
import type { Speech } from './speak'
import SpokenTexts from './SpokenTexts.vue'

/**
 * The texts come from the job's `SoundGenerate` step, while the whole row is handed on as the
 * task.
 */
export const spokenTexts = ({ job, record }: { job: { SoundGenerate: Speech }; record: TaskRecord }) =>
  h(SpokenTexts, { task: record, records: job.SoundGenerate.records })

/**
 * Without the cast, `label` would widen to a plain string and no longer fit where a `TextKey` is
 * asked for.
 */
export const voiceRow = {
  icon: mdiAccountVoice,
  label: 'voice.synthesisConfig' as TextKey,
  show: ({ ask }: { ask: { soundGenerate: SoundGenerateFormValue } }) =>
    h(SoundGenerateFormViewBody, { data: ask.soundGenerate }),
}

/** The beginning of what they say together. */
export const beginningOf = (records: { text: string }[] = []) =>
  h(TextTruncateView, { text: records.map(({ text }) => text).join(' '), maxLength: 40, copyable: false })

export const modelRow = {
  icon: mdiServerOutline,
  label: 'voice.recognitionModel' as TextKey,
  // Gives null when the task has no recognition model or one without a title, so an `ask` without
  // `soundAsr` does not throw here.
  show: ({ ask: { soundAsr } }: { ask: { soundAsr: ModelFormValue } }) =>
    soundAsr?.serverTitle ? h(ServerNameVersion, { record: soundAsr }) : null,
}
