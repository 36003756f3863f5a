/** Paging through a list, and ticking its records. */
import { computed, ref, type Ref } from 'vue'

export interface Checkable {
  id: number
  _check?: boolean
}

/** Ticks on the records that a page shows. */
export function useCheckAll<T extends Checkable>(records: Readonly<Ref<T[]>>) {
  const checkRecords = computed(() => records.value.filter(record => record._check))
  const isAllChecked = computed(() => checkRecords.value.length === records.value.length)
  return {
    isAllChecked,
    isIndeterminate: computed(() => !isAllChecked.value && checkRecords.value.length > 0),
    checkRecords,
    /** For a list that has been read again: what the user has ticked stays ticked. */
    mergeCheck(list: T[]) {
      const ticked = new Set(checkRecords.value.map(({ id }) => id))
      for (const record of list) record._check = ticked.has(record.id)
      return list
    },
    onCheckAll(flag: unknown) {
      for (const record of records.value) record._check = !!flag
    },
  }
}

/** For pages of others that hold all records of a list. A page behind the last one is empty. */
export function usePaginate<T>({
  pageSize = 0,
  filter = () => true,
}: { pageSize?: number; filter?: (record: T) => boolean } = {}) {
  const size = pageSize > 0 ? pageSize : 10
  const records = ref([]) as Ref<T[]>
  const page = ref(1)
  const filtered = computed(() => records.value.filter(filter))
  return {
    records,
    page,
    pageSize: size,
    recordsFilterCount: computed(() => filtered.value.length),
    recordsForPage: computed(() => filtered.value.slice((page.value - 1) * size, page.value * size)),
  }
}
