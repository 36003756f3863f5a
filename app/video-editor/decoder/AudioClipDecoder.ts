/** How long a sound is, and that it can be played. An audio element plays it. */
import { Fault } from '../../../contract/fault'
import { translate } from '../../lang'
import { createClips, type Clip } from './clips'

export const AudioClipDecoder = createClips(
  ({ address }) =>
    new Promise<Clip>((resolve, reject) => {
      const audio = new Audio()
      audio.preload = 'metadata'
      audio.onerror = () => reject(new Fault(translate('error.noSound')))
      audio.onloadedmetadata = () =>
        resolve({
          meta: { duration: audio.duration, width: 0, height: 0 },
          destroy: () => audio.removeAttribute('src'),
        })
      audio.src = address
    }),
)
