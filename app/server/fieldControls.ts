/** The control of each kind of form field, with its properties. A new kind is a line here, or in `voice/fieldControls.ts`. */
import { ElInput, ElInputNumber, ElRadioGroup, ElSelect, ElSlider, ElSwitch } from 'element-plus'
import type { Component } from 'vue'
import type { ParamDefinition } from '../../contract/record'
import AudioSelector from '../components/AudioSelector.vue'
import FileSelector from '../components/FileSelector.vue'

export type Control = (field: ParamDefinition, value: any) => [control: Component, properties: Record<string, unknown>]

export const fieldControls: Record<string, Control> = {
  input: ({ placeholder }) => [ElInput, { placeholder, clearable: true }],
  textarea: ({ placeholder }) => [
    ElInput,
    { placeholder, clearable: true, type: 'textarea', autosize: { minRows: 2, maxRows: 6 } },
  ],
  inputNumber: (field, value) => [
    ElInputNumber,
    {
      placeholder: field.placeholder,
      controlsPosition: 'right',
      // The kit would make a 0 of an empty text.
      modelValue: value === '' ? null : value,
      ...bounds(field, value, [-Infinity, Infinity]),
    },
  ],
  select: ({ placeholder, options = [] }) => [
    ElSelect,
    // Where "" is a choice, it is shown as one.
    { placeholder, options, emptyValues: options.some(({ value }) => value === '') ? [null, undefined] : undefined },
  ],
  /** The ids of several cards can be typed; Enter takes them. */
  gpuSelector: ({ placeholder, options = [] }) => [
    ElSelect,
    {
      placeholder,
      options,
      filterable: true,
      allowCreate: true,
      defaultFirstOption: true,
      emptyValues: [null, undefined],
    },
  ],
  radio: ({ options = [] }) => [ElRadioGroup, { options }],
  switch: (_field, value) => [ElSwitch, { modelValue: Boolean(value) }],
  file: ({ extensions }) => [FileSelector, { extensions, disabled: undefined }],
  audio: ({ extensions }) => [AudioSelector, { extensions, disabled: undefined }],
  slider: (field, value) => [ElSlider, { marks: field.sliderMarks, ...bounds(field, value, [0, 100]) }],
}

/** The kit changes a value outside its bounds as soon as it is shown; here the bounds make room for what was given. */
function bounds({ min, max, step }: ParamDefinition, value: unknown, [lowest, highest]: number[]) {
  const given = typeof value === 'number' ? [value] : []
  const from = Math.min(min ?? lowest, ...given)
  return { min: from, max: Math.max(max ?? highest, from, ...given), step: step || 1 }
}
