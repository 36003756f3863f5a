/** What can be set of an item, by its type. */
import type { TextKey } from '../../lang'
import type { TrackItem } from '../project'

/** A field for each of its keys, which are those of the item. */
interface Setting {
  control: 'number' | 'slider' | 'text' | 'color'
  label: TextKey
  /** With what stands before the field. */
  keys: Record<string, string>
}

interface SettingPane {
  title: TextKey
  settings: Setting[]
}

const position: SettingPane = {
  title: 'common.position',
  settings: [
    { control: 'number', label: 'common.position', keys: { centerX: 'x', centerY: 'y' } },
    { control: 'slider', label: 'videoEditor.scaleX', keys: { scaleX: '' } },
  ],
}

const words: SettingPane = {
  title: 'videoEditor.text',
  settings: [
    { control: 'number', label: 'videoEditor.fontSize', keys: { fontSize: '' } },
    { control: 'text', label: 'videoEditor.content', keys: { content: '' } },
    { control: 'color', label: 'videoEditor.fill', keys: { fill: '' } },
    { control: 'color', label: 'videoEditor.stroke', keys: { stroke: '' } },
    { control: 'color', label: 'videoEditor.textBackground', keys: { textBackgroundColor: '' } },
  ],
}

export const settingPanes: Record<TrackItem['type'], SettingPane[]> = {
  video: [position],
  image: [position],
  text: [position, words],
  audio: [],
}
