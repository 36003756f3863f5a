/** Small records of many kinds in `data_storage`: voices, live knowledge, talks and the like. */
import { onlyHubFiles, removeUnusedFiles } from './hub'
import { createdBetween, openTable } from './table'

export interface DataStorageRecord {
  id: number
  /** Seconds. */
  createdAt: number
  updatedAt: number
  biz: string
  title: string | null
  sort: number | null
  /** The file that its `url` names belongs to the record. */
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

  /** The record first: one without its file would be worse than a file without its record. */
  async delete(record: Pick<DataStorageRecord, 'id' | 'content'>) {
    await table.remove(record.id)
    await removeUnusedFiles(await onlyHubFiles([record.content?.url]), table.name)
  },

  /** Files that the records name stay. */
  clear: async (biz: string) => void (await $mapi.db.delete(`DELETE FROM ${table.name} WHERE biz = ?`, [biz])),

  /** Times in seconds; 0 leaves that end open. */
  count(biz: string, start = 0, end = 0) {
    const bounds = createdBetween(start, end)
    return table.count(['biz = ?', ...bounds.map(([sql]) => sql)].join(' AND '), [biz, ...bounds.map(([, at]) => at)])
  },
}
