/** Stores a document part by part: nodes may have made so much that the page would stand still while it sends the whole. */
import type { SqlValue } from '../../contract/request'
import { StringUtil } from '../lib/text'
import type { WorkflowDocument } from './document'

/** Characters. */
const partLength = 1_000_000

/** Writes other columns of the row along. Answers whether there is such a row. */
export async function writeDocument(
  table: string,
  id: number | string,
  { nodes = [], ...document }: WorkflowDocument,
  columns: Record<string, SqlValue | undefined>,
) {
  const owner = StringUtil.uuid()
  let text = '{"nodes":['
  let isSplit = false
  try {
    for (const [index, node] of nodes.entries()) {
      text += (index ? ',' : '') + JSON.stringify(node)
      if (text.length < partLength) continue
      if (!isSplit) await $mapi.db.execute('CREATE TEMP TABLE IF NOT EXISTS document_part (owner TEXT, text TEXT)')
      isSplit = true
      await $mapi.db.execute('INSERT INTO document_part VALUES (?, ?)', [owner, text])
      text = ''
    }
    const others = JSON.stringify(document).slice(1)
    text += others === '}' ? ']}' : `],${others}`

    const parts = `SELECT text FROM document_part WHERE owner = '${owner}' ORDER BY rowid`
    const before = isSplit ? `(SELECT group_concat(text, '') FROM (${parts})) || ` : ''
    const assigned = [...Object.keys(columns).map(name => `${name} = ?`), `data = ${before}?`]
    const values = Object.values(columns).map(value => value ?? null)
    return (await $mapi.db.update(`UPDATE ${table} SET ${assigned} WHERE id = ?`, [...values, text, id])) > 0
  } finally {
    if (isSplit) await $mapi.db.execute('DELETE FROM document_part WHERE owner = ?', [owner])
  }
}
