/** Addresses of the web as people type them. */
import { Fault } from '../../contract/fault'
import { translate } from '../lang'
import { isWebAddress } from './file'

/** Fails for one that nothing can be asked at, and says what it has to look like. */
export function checkAddress(address: string) {
  if (!isWebAddress(address.trim()) || !URL.canParse(address))
    throw new Fault(translate('error.noWebAddress', { address }))
}
