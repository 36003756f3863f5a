/** Access to one table of the database: rows with their JSON columns read and written as objects. */
import { Fault } from '../../contract/fault'
import type { SqlValue } from '../../contract/request'

type Fields = Record<string, any>

/** `columns` are all that may be written; `json` those of them that hold an object. */
export function openTable<Row extends { id: number }>(name: string, columns: string[], json: string[]) {
  /** Changes the object that it is given. */
  function encode<T extends Fields>(fields: T): T {
    const target: Fields = fields
    for (const column of json) if (column in target) target[column] = JSON.stringify(target[column] ?? {})
    return fields
  }

  function decode(row: Fields | null | undefined): Row | null {
    if (!row) return null
    const texts = json.map(column => [column, JSON.parse(row[column] || '{}') ?? {}])
    return { ...row, ...Object.fromEntries(texts) } as Row
  }

  /** A row whose JSON cannot be read must not hide the others. */
  function decodeAll(rows: Fields[]): Row[] {
    return rows.flatMap(row => {
      try {
        return decode(row)!
      } catch (error) {
        void $mapi.log.error('Table.RowUnreadable', { table: name, id: row.id, error: String(error) })
        return []
      }
    })
  }

  async function count(where: string, params: SqlValue[]): Promise<number> {
    const row = await $mapi.db.first(`SELECT COUNT(*) AS number FROM ${name} WHERE ${where}`, params)
    return row?.number ?? 0
  }

  const select = async (where: string, params: SqlValue[]) =>
    decodeAll(await $mapi.db.select(`SELECT * FROM ${name} WHERE ${where}`, params))

  return {
    name,
    get: async (id: number | string) => decode(await $mapi.db.first(`SELECT * FROM ${name} WHERE id = ?`, [id])),
    first: async (where: string, params: SqlValue[]) =>
      decode(await $mapi.db.first(`SELECT * FROM ${name} WHERE ${where}`, params)),
    select,
    count,
    /** One page of rows, newest first, and how many there are in all. Pages count from 1. */
    async page(where: string, params: SqlValue[], page: number, size: number) {
      const total = await count(where, params)
      // The last row of the last page may have been deleted.
      const shown = Math.min(page, Math.max(1, Math.ceil(total / size)))
      const range = [size, (shown - 1) * size]
      const records = await select(`${where} ORDER BY id DESC LIMIT ? OFFSET ?`, [...params, ...range])
      return { total, page: shown, records }
    },
    /** Writes the named columns; those that the fields lack become NULL. Answers the new id. */
    insert(written: string[], fields: Fields): Promise<number> {
      const values = encode(fields)
      const marks = written.map(() => '?').join(', ')
      const sql = `INSERT INTO ${name} (${written.join(', ')}) VALUES (${marks})`
      return $mapi.db.insert(
        sql,
        written.map(column => values[column] ?? null),
      )
    },
    /** Keys become part of the statement, so only columns are let through. Answers whether there is such a row. */
    async update(id: number | string, fields: Fields): Promise<boolean> {
      const keys = Object.keys(fields)
      const unknown = keys.find(key => !columns.includes(key))
      if (unknown !== undefined) throw new Fault(`ColumnUnknown: ${unknown}`)
      if (!keys.length) return true
      const values = encode(fields)
      const sql = `UPDATE ${name} SET ${keys.map(key => `${key} = ?`).join(', ')} WHERE id = ?`
      return (await $mapi.db.update(sql, [...keys.map(key => values[key] ?? null), id])) > 0
    },
    remove: (id: number | string) => $mapi.db.delete(`DELETE FROM ${name} WHERE id = ?`, [id]),
  }
}

/** The condition for rows made between two times in seconds; 0 leaves that end open. */
export function createdBetween(start: number, end: number): [string, number][] {
  const bounds: [string, number][] = [
    ['createdAt >= ?', start],
    ['createdAt <= ?', end],
  ]
  return bounds.filter(([, time]) => time > 0)
}
