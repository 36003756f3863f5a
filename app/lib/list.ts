/** What pages with lists share: pages of a list, and ticking its records. */
import { computed, ref, type Ref } from 'vue'

/** Divides a list that the page holds whole; pages count from 1. */
export function usePaginate<T>({ pageSize = 0, filter }: { pageSize?: number; filter?: (record: T) => boolean } = {}) {
  const size = pageSize > 0 ? pageSize : 10
  const records = ref([]) as Ref<T[]>
  const page = ref(1)
  const filtered = computed(() => (filter ? records.value.filter(filter) : records.value))
  return {
    records,
    page,
    pageSize: size,
    recordsFilterCount: computed(() => filtered.value.length),
    recordsForPage: computed(() => filtered.value.slice((page.value - 1) * size, page.value * size)),
  }
}

export interface Checkable {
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
    /** For every list that has just been loaded. */
    mergeCheck<Fresh extends Checkable>(list: Fresh[]) {
      for (const record of list) record._check = false
      return list
    },
    onCheckAll(flag: unknown) {
      for (const record of records.value) record._check = !!flag
    },
  }
}
