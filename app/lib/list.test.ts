/*
 * Checks that `usePaginate` counts and slices after filtering.
 */
import { expect, test } from 'vitest'
import { usePaginate } from './list'

test('a list is paged by ten, of what passes the filter; behind the last page there is nothing', () => {
  const { records, page, recordsForPage, recordsFilterCount } = usePaginate<number>({ filter: number => number > 5 })
  records.value = Array.from({ length: 30 }, (_, index) => index + 1)
  page.value = 3
  // Of 30 records 25 pass, so page 3 takes places 20 to 30 and gets five.
  expect([recordsFilterCount.value, recordsForPage.value]).toEqual([25, [26, 27, 28, 29, 30]])
  page.value = 4
  expect(recordsForPage.value).toEqual([])
})
