/** Saved things that outside programs name. */
import { textOf } from '../../contract/data'
import { Fault } from '../../contract/fault'
import { translate } from '../lang'

/** How many the failure lists. */
const mostListed = 20

/** The one with that id, or else with that name. If there is none, or more than one, the failure lists what there is. */
export function findNamed<Saved extends { id: number }>(
  saved: Saved[],
  given: unknown,
  nameOf: (one: Saved) => string | null,
): Saved {
  const name = textOf(given)
  const byId = saved.filter(({ id }) => String(id) === name)
  const found = byId.length ? byId : saved.filter(one => nameOf(one) === name)
  if (found.length === 1) return found[0]
  const all = saved.slice(0, mostListed).map(one => `${one.id} (${nameOf(one)})`)
  throw new Fault(translate('error.notNamed', { name, all: all.join(', ') || '-' }))
}
