/** Small records of many kinds in `data_storage`: voices, live knowledge, talks and the like. */
import { createdBetween, openTable } from './table'

export interface DataStorageRecord {
  id: number
  /** Seconds. */
  createdAt: number
  updatedAt: number
  biz: string
  title: string | null
  sort: number | null
  content: Record<string, any>
}

type Fields = Partial<DataStorageRecord>

const columns = ['id', 'createdAt', 'updatedAt', 'biz', 'title', 'sort', 'content']
const table = openTable<DataStorageRecord>('data_storage', columns, ['content'])

export const DataStorageService = {
  tableName: () => table.name,
  get: table.get,
  getByTitle: (biz: string, title: string) => table.first('biz = ? AND title = ?', [biz, title]),
  /** Newest first. */
  list: (biz: string) => table.select('biz = ? ORDER BY id DESC', [biz]),

  /** One page of them, of one title or with one `type` in their content where that is given. */
  listPage(biz: string, page: number, size: number, { title = '', type = '' } = {}) {
    const filters: [string, string][] = [
      ['title = ?', title],
      [`json_valid(content) AND json_extract(content, '$.type') = ?`, type],
    ]
    const given = filters.filter(([, value]) => value)
    const where = ['biz = ?', ...given.map(([sql]) => sql)].join(' AND ')
    return table.page(where, [biz, ...given.map(([, value]) => value)], page, size)
  },

  /** For pages of others. */
  async listByIds(ids: number[] | null) {
    return ids?.length ? table.select(`id IN (${ids.map(() => '?').join(', ')})`, ids) : []
  },

  async add(biz: string, record: Fields) {
    await table.insert(['biz', 'title', 'sort', 'content'], { ...record, biz })
  },

  /** A `content` replaces the whole old one. */
  update: (id: number, fields: Fields) => table.update(id, { ...fields }),

  addOrUpdate: (biz: string, id: number | null | undefined, record: Fields) =>
    id ? DataStorageService.update(id, record) : DataStorageService.add(biz, record),

  /** Its files go with it. */
  delete: ({ id }: Pick<DataStorageRecord, 'id'>) => table.remove(id),

  clear: async (biz: string) => void (await $mapi.db.delete(`DELETE FROM ${table.name} WHERE biz = ?`, [biz])),

  /** Times in seconds; 0 leaves that end open. */
  count(biz: string, start = 0, end = 0) {
    const bounds = createdBetween(start, end)
    return table.count(['biz = ?', ...bounds.map(([sql]) => sql)].join(' AND '), [biz, ...bounds.map(([, at]) => at)])
  },
}
