import '../../test/mapi'
import { expect, test } from 'vitest'
import { filesToSend, readFields } from '../../contract/form-field'
import type { ParamDefinition } from '../../contract/record'
import { configOf } from './config'
import { describeValues, fillFields, firstMissing, newFields, valuesOf } from './paramForm'

const field = (type: string, more: object = {}) => ({ name: 'a', title: 'Flag', type, ...more }) as ParamDefinition

test('a form gives back its defaults with their titles, and leaves the definitions alone', () => {
  const definitions = [
    field('slider', { name: 'speed', title: '语速', defaultValue: 1 }),
    field('speaker', { name: 'voice', title: 'Voice', defaultValue: 'anna' }),
    field('colour'),
  ]
  const fields = newFields(definitions)
  const start = { speed: 1, _speed: '语速', voice: 'anna', _voice: 'Voice', __voice: 'anna', a: null, _a: 'Flag' }
  expect(valuesOf(fields)).toEqual(start)

  Object.assign(fields[1], { value: 'ben', speaker: { title: 'Ben, calm' } })
  expect(valuesOf(fields)).toMatchObject({ voice: 'ben', __voice: 'Ben, calm' })
  fillFields(fields, { voice: 'carl', other: 1 })
  expect(valuesOf(fields)).toEqual({ ...start, voice: 'carl', __voice: 'carl' })
  expect(valuesOf(newFields(definitions))).toEqual(start)
})

test.each([
  [{ min: 5, max: 5 }, 5, 5],
  [{ min: 7, max: 9 }, 7, 9],
  [{}, 0, 1_000_000],
])('a random number with the bounds %j lies between %i and %i', (range, from, to) => {
  for (let turn = 0; turn < 50; turn++) {
    const [{ value }] = newFields([field('inputNumber', { ...range, opt: ['randomValue'], defaultValue: -1 })])
    expect(Number.isInteger(value) && value >= from && value <= to, String(value)).toBe(true)
  }
})

test.each([
  ['switch', true, false, false],
  ['inputNumber', 3, 0, 0],
  ['input', 'default', '', 'default'],
  ['input', undefined, null, null],
])('a stored %s with the default %j and the value %j shows %j', (type, defaultValue, stored, shown) => {
  const fields = newFields([field(type, { defaultValue, required: true })])
  fillFields(fields, { a: stored })
  expect(fields[0].value).toBe(shown)
  expect(firstMissing(fields)?.title).toBe(shown === null ? 'Flag' : undefined)
})

test('values are printed as tags, the long ones in a row of their own', () => {
  const texts = describeValues({ a: true, _a: 'Flag', b: [1, [2, 3]], c: { d: null }, v: 'x', __v: 'Anna', _only: 1 })
  expect(texts.map(({ label, text }) => `${label} ${text}`)).toEqual([
    'Flag true',
    'b [1,[2,3]]',
    'c {"d":null}',
    'v Anna',
  ])
  const long = describeValues({ a: 'x'.repeat(20), b: 'x'.repeat(21), c: 'x\ny' })
  expect(long.map(({ isLong }) => isLong)).toEqual([false, true, true])
})

test('of the fields that a package defines only known members of the right type reach the page', () => {
  const node = { __v_isVNode: true, type: 'img', props: { onerror: 'x' } }
  const read = readFields([
    {
      name: 'a',
      type: 'radio',
      title: node,
      innerHTML: 'x',
      options: [{ value: 1, innerHTML: 'x' }, { value: node }, 'x'],
    },
    { name: 'b', type: 'slider', min: '5', max: {}, sliderMarks: { 5: node, 7: 'seven' } },
    { name: 'c', type: 'speaker', speakers: [{ name: 'polly', title: node, langs: 'en', onclick: 'x' }] },
    { title: 'without a name' },
    node,
  ])
  const speaker = { name: 'polly', title: 'polly', langs: [], tags: [], cover: '', preview: '', param: [] }
  expect(read).toEqual([
    { name: 'a', type: 'radio', title: 'a', options: [{ value: 1, label: '1', disabled: false }] },
    { name: 'b', type: 'slider', title: 'b', min: 5, max: undefined, sliderMarks: { 5: '', 7: 'seven' } },
    { name: 'c', type: 'speaker', title: 'c', speakers: [speaker] },
  ])
})

test('a server on another machine fills no field that takes a file, and shows no file of this one', () => {
  const speakers = ['/etc/a.png', 'a.png', 'data:image/png,', 'https://a/b.png'].map((cover, name) => ({ name, cover }))
  const param = [
    { name: 'a', type: 'audio', defaultValue: '/key', default: '/key' },
    { name: 'b', type: 'other', defaultValue: '/key' },
    { name: '_', type: 'input', defaultValue: { b: '/key' } },
    { name: 'a', type: 'input', defaultValue: '/key' },
    { name: 'c', type: 'speaker', speakers },
  ]
  const form = configOf({ functions: { asr: { param } } }).functions.asr.param
  expect(form[4].speakers!.map(({ cover }) => cover)).toEqual(['', '', 'data:image/png,', 'https://a/b.png'])

  const fields = newFields(form)
  const sent = () => filesToSend(valuesOf(fields), [])
  expect(sent()).toEqual({ a: null })
  fields[0].value = '/own.wav'
  expect(sent()).toEqual({ a: '/own.wav' })
  // What was a text when it was stored is no file that somebody has chosen.
  fillFields(fields, { a: '/key', _a: 'A' })
  expect(sent()).toEqual({ a: null })
  fillFields(fields, { a: '/own.wav', _a: 'A', _: { a: true } })
  expect(sent()).toEqual({ a: '/own.wav' })
})

test('samples that a package brings are found in its folder, and nowhere above it', () => {
  const addresses = { 'a b#1.wav': 'file:///m/a%20b%231.wav', '../a.wav': '', '/b.wav': '/b.wav', 'data:,a': 'data:,a' }
  const speakers = Object.keys(addresses).map(preview => ({ name: 'a', preview }))
  const { general } = configOf({ general: [{ name: 'a', param: [{ name: 'v', type: 'speaker', speakers }] }] }, '/m')
  expect(general[0].param[0].speakers!.map(({ preview }) => preview)).toEqual(Object.values(addresses))
})
