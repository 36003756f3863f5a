/** The one SQLite database: task rows, voices, templates, workflows and their runs, live avatars. */
import Database from 'better-sqlite3'
import { Fault, faultText } from '../contract/fault'
import type { DbRequests, SqlValue } from '../contract/request'
import { nameByHub } from '../service/file/hub'
import { answer } from './channels'
import { locateFile } from './document'
import { appEnv } from './env'
import { createHubFiles } from './hub-files'
import { mainTranslate } from './lang'
import { log } from './log'
import { migrations } from './migrations'
import { storedTexts } from './storage'

type Row = Record<string, any>

let connection: Database.Database | null = null

export const hubFiles = createHubFiles({
  isNamed: name => isFileReferenced(name, '', 0),
  namedFiles,
  onlyMade,
  forgetMade,
})

function opened() {
  if (!connection) throw new Fault('DBNotInitialized')
  return connection
}

/** Whole numbers are bound as such: as floating point, 5 would become "5.0" in a text column. */
const bind = (params: SqlValue[]) =>
  params.map(value => (Number.isSafeInteger(value) ? BigInt(value as number) : value))

const run = (sql: string, params: SqlValue[]) => opened().prepare(sql).run(bind(params))

/** An error of SQLite is about the file. Any other one means that the package itself could not be loaded. */
function open(file: string) {
  try {
    return new Database(file)
  } catch (error) {
    if (error instanceof Database.SqliteError) throw error
    log.error('DB.Missing', faultText(error))
    throw new Fault(mainTranslate('error.packageUnfit', { folder: appEnv.appRoot }))
  }
}

export const db = {
  /** Opens the file and brings its schema up to date, which may last on a slow disk: `greet` is awaited before. */
  async init(greet = async () => {}) {
    try {
      connection = open(locateFile('database.db'))
      if (isBehind()) await greet()
      migrate(connection)
      hubFiles.follow(connection, textColumns())
      log.info('Database connected successfully')
    } catch (thrown) {
      log.error('DBConnect SQLite database failed:', faultText(thrown))
      throw thrown
    }
  },
  execute: (sql: string, params: SqlValue[] = []) => void run(sql, params),
  insert: (sql: string, params: SqlValue[] = []) => Number(run(sql, params).lastInsertRowid),
  first: (sql: string, params: SqlValue[] = []) => opened().prepare(sql).get(bind(params)) as Row | undefined,
  select: (sql: string, params: SqlValue[] = []) => opened().prepare(sql).all(bind(params)) as Row[],
  update: (sql: string, params: SqlValue[] = []) => run(sql, params).changes,
  delete: (sql: string, params: SqlValue[] = []) => run(sql, params).changes,
  isFileReferenced,
}

function isBehind() {
  const isNew = !db.first(`SELECT 1 FROM sqlite_master WHERE name = 'migrate'`)
  return isNew || db.select('SELECT id FROM migrate').length < migrations.length
}

/**
 * Each version lands whole, together with its mark, or not at all; those before a failing one stay. All are one
 * transaction, since a slow disk takes a second or more to end one.
 */
function migrate(database: Database.Database) {
  let failure: unknown
  database.transaction(() => {
    db.execute('CREATE TABLE IF NOT EXISTS migrate (id INTEGER PRIMARY KEY, version INTEGER)')
    for (const { version, up } of migrations) {
      if (db.first('SELECT id FROM migrate WHERE version = ?', [version])) continue
      log.info('DB.Migrate', { version })
      try {
        database.transaction(() => {
          up(db)
          db.insert('INSERT INTO migrate (version) VALUES (?)', [version])
        })()
      } catch (error) {
        // A full disk, for one, has undone the others, too.
        if (!database.inTransaction) throw error
        failure = error
        return
      }
    }
    // Every list, count and restart of tasks asks for one kind.
    db.execute('CREATE INDEX IF NOT EXISTS data_task_biz ON data_task (biz, type)')
    // A live may leave ten thousands of events beside the voices.
    db.execute('CREATE INDEX IF NOT EXISTS data_storage_biz ON data_storage (biz, title)')
    // Each run of a workflow holds its whole document: reading past thousands of them takes a tenth of a second.
    db.execute('CREATE INDEX IF NOT EXISTS workflow_log_workflow ON workflow_log (workflowId, createdAt)')
    db.execute('CREATE INDEX IF NOT EXISTS workflow_log_pause ON workflow_log (pauseById)')
    db.execute('CREATE INDEX IF NOT EXISTS workflow_log_status ON workflow_log (status)')
  })()
  if (failure) throw failure
}

/** Whether any text of any table or stored document names the file, leaving out one row of one table. */
function isFileReferenced(path: string, exceptTable: string, exceptId: number) {
  const tables = db.select(
    `SELECT name FROM sqlite_master
     WHERE type = 'table' AND name NOT LIKE 'sqlite_%' AND name NOT IN ('migrate', 'hub_file')`,
  )
  // Most often no row holds even the file's name, which is found out ten times faster.
  const fileName = path.split(/[/\\]/).at(-1)!
  const isInTable = tables.some(({ name: table }) => {
    const except = table === exceptTable ? exceptId : 0
    return [fileName, path].every(text => holdsText(table, spellings(text), except))
  })
  if (isInTable) return true
  for (const content of storedTexts()) if (spellings(path).some(text => content.includes(text))) return true
  return false
}

function holdsText(table: string, texts: string[], exceptId: number) {
  const columns = db
    .select('SELECT name, type FROM pragma_table_info(?)', [table])
    .filter(({ type }) => !/^(integer|real)$/i.test(type))
  const matches = columns.flatMap(({ name }) => texts.map(() => `"${name}" LIKE ?`))
  if (!matches.length) return false
  const sql = `SELECT 1 FROM "${table}" WHERE (${matches.join(' OR ')}) AND id != ? LIMIT 1`
  return db.first(sql, [...columns.flatMap(() => texts.map(text => `%${text}%`)), exceptId]) !== undefined
}

const textColumns = () =>
  db.select(
    `SELECT t.name "table", c.name FROM main.sqlite_master t, pragma_table_info(t.name) c
     WHERE t.type = 'table' AND t.name NOT LIKE 'sqlite_%' AND t.name != 'hub_file'
       AND upper(c.type) NOT IN ('INTEGER', 'REAL')`,
  ) as { table: string; name: string }[]

/** The names of all files of the hub that any row or stored document holds, read in one go. */
function namedFiles() {
  const names = new Set<string>()
  const add = (text: unknown) =>
    String(text)
      .match(nameByHub)
      ?.forEach(name => names.add(name))
  for (const { table, name } of textColumns()) {
    // Long texts without any are passed over ten times faster in here.
    const sql = `SELECT "${name}" FROM "${table}" WHERE "${name}" GLOB '*[0-9]_[0-9][0-9]_*'`
    for (const text of opened().prepare(sql).pluck().iterate()) add(text)
  }
  for (const text of storedTexts()) add(text)
  return names
}

function onlyMade(paths: string[]) {
  const made = opened().prepare('SELECT 1 FROM hub_file WHERE path = ?')
  return paths.filter(path => made.get(path))
}

/** As one transaction, since a slow disk takes a second or more to end one. */
function forgetMade(paths: Iterable<string>) {
  const forget = opened().prepare('DELETE FROM hub_file WHERE path = ?')
  opened().transaction(() => {
    for (const path of paths) forget.run(path)
  })()
}

/** Rows hold a path with either separator, plain or inside JSON text. */
function spellings(path: string) {
  const forms = [path, path.replaceAll('\\', '/'), path.replaceAll('/', '\\')]
  return [...new Set(forms.flatMap(form => [form, JSON.stringify(form).slice(1, -1)]))]
}

answer<DbRequests>({
  'db:execute': (_from, sql, params) => db.execute(sql, params),
  'db:insert': (_from, sql, params) => db.insert(sql, params),
  'db:first': (_from, sql, params) => db.first(sql, params),
  'db:select': (_from, sql, params) => db.select(sql, params),
  'db:update': (_from, sql, params) => db.update(sql, params),
  'db:delete': async (_from, sql, params) => {
    const changes = db.delete(sql, params)
    await hubFiles.settled()
    return changes
  },
  'db:isFileReferenced': (_from, path, table, id) => db.isFileReferenced(path, table, id),
  'db:listMade': (_from, path) => db.execute('INSERT OR IGNORE INTO hub_file VALUES (?)', [path]),
  'db:removeUnnamedFiles': (_from, paths) => hubFiles.removeUnnamed(paths),
})
