/** The database's schema, as the steps that build it. A step that has been released is never changed, only followed. */
import { basename } from 'node:path'
import { jsonOf, recordOf } from '../contract/data'
import type { SqlValue } from '../contract/request'
import { textToName } from '../service/file'
import { pathsByHub } from '../service/file/hub'
import { storage } from './storage'

/** What a step needs of the database. */
interface Db {
  execute(sql: string, params?: SqlValue[]): void
  insert(sql: string, params?: SqlValue[]): number
  select(sql: string, params?: SqlValue[]): Record<string, any>[]
}

const legacyTables = ['data_video_gen', 'data_sound_tts', 'data_sound_clone']

const idAndTimes = `id INTEGER PRIMARY KEY AUTOINCREMENT,
  createdAt INTEGER DEFAULT (strftime('%s', 'now')),
  updatedAt INTEGER DEFAULT (strftime('%s', 'now'))`

export const migrations: { version: number; up: (db: Db) => void }[] = [
  { version: 0, up: () => {} },
  { version: 1, up: createFirstTables },
  {
    version: 2,
    up: db => legacyTables.forEach(table => addColumn(db, table, 'result TEXT')),
  },
  { version: 3, up: db => addColumn(db, 'data_video_gen', 'soundCustomFile TEXT') },
  {
    version: 4,
    up: db =>
      db.execute(`CREATE TABLE IF NOT EXISTS data_task (
        ${idAndTimes},
        biz TEXT, status TEXT, statusMsg TEXT, startTime INTEGER, endTime INTEGER,
        serverName TEXT, serverTitle TEXT, serverVersion TEXT,
        param TEXT, jobResult TEXT, modelConfig TEXT, result TEXT
      )`),
  },
  { version: 5, up: copyLegacyTasks },
  {
    version: 6,
    up: db =>
      db.execute(`CREATE TABLE IF NOT EXISTS data_storage (
        ${idAndTimes}, biz TEXT, title TEXT, sort INTEGER, content TEXT
      )`),
  },
  { version: 7, up: copySoundPrompts },
  { version: 8, up: addTaskTitles },
  { version: 9, up: joinSoundTasks },
  { version: 10, up: db => addColumn(db, 'data_task', 'type INTEGER DEFAULT 1') },
  { version: 11, up: db => addColumn(db, 'data_video_template', 'info TEXT') },
  {
    version: 12,
    up: db => {
      db.execute(`CREATE TABLE IF NOT EXISTS workflow (${idAndTimes}, name TEXT, data TEXT, thumb TEXT)`)
      db.execute(`CREATE TABLE IF NOT EXISTS workflow_log (
        ${idAndTimes},
        workflowId INTEGER, name TEXT, seqId INTEGER, pauseByType TEXT, pauseById TEXT,
        data TEXT, status TEXT, statusMsg TEXT, startTime INTEGER, endTime INTEGER
      )`)
    },
  },
  {
    version: 13,
    up: db => db.execute(`CREATE TABLE IF NOT EXISTS live_avatar (${idAndTimes}, name TEXT, video TEXT, info TEXT)`),
  },
  {
    version: 14,
    up: db => legacyTables.forEach(table => db.execute(`DROP TABLE IF EXISTS ${table}`)),
  },
  { version: 15, up: listMadeFiles },
]

function createFirstTables(db: Db) {
  const server = 'id INTEGER PRIMARY KEY AUTOINCREMENT, serverName TEXT, serverTitle TEXT, serverVersion TEXT'
  const state = 'param TEXT, status TEXT, statusMsg TEXT, jobResult TEXT, startTime INTEGER, endTime INTEGER'
  db.execute(`CREATE TABLE IF NOT EXISTS data_sound_tts (${server}, text TEXT, ${state}, resultWav TEXT)`)
  db.execute(`CREATE TABLE IF NOT EXISTS data_sound_clone (
    ${server}, promptName TEXT, promptWav TEXT, promptText TEXT, text TEXT, ${state}, resultWav TEXT
  )`)
  db.execute(`CREATE TABLE IF NOT EXISTS data_video_template (
    id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT, video TEXT
  )`)
  db.execute(`CREATE TABLE IF NOT EXISTS data_video_gen (
    ${server}, videoTemplateId INTEGER, videoTemplateName TEXT, soundType TEXT,
    soundTtsId INTEGER, soundTtsText TEXT, soundCloneId INTEGER, soundCloneText TEXT, ${state}, resultMp4 TEXT
  )`)
}

/** A database that an interrupted update of an early release left behind may have the column already. */
function addColumn(db: Db, table: string, column: string) {
  const [name] = column.split(' ')
  const found = db.select('SELECT name FROM pragma_table_info(?) WHERE name = ?', [table, name])
  if (!found.length) db.execute(`ALTER TABLE ${table} ADD COLUMN ${column}`)
}

function copyLegacyTasks(db: Db) {
  copy('SoundClone', 'data_sound_clone', 'resultWav', ['promptName', 'promptWav', 'promptText', 'text'])
  copy('SoundTts', 'data_sound_tts', 'resultWav', ['text'])
  copy('VideoGen', 'data_video_gen', 'resultMp4', [
    'videoTemplateId',
    'videoTemplateName',
    'soundType',
    'soundTtsId',
    'soundTtsText',
    'soundCloneId',
    'soundCloneText',
    'soundCustomFile',
  ])

  function copy(biz: string, table: string, result: string, inputs: string[]) {
    for (const row of db.select(`SELECT * FROM ${table}`)) {
      const modelConfig = Object.fromEntries(inputs.map(name => [name, row[name]]))
      insertTask(db, {
        ...pick(row, [...serverAndState, 'param']),
        biz,
        modelConfig: JSON.stringify(modelConfig),
        result: JSON.stringify({ url: row[result] }),
      })
    }
  }
}

/** Reference voices were once kept in a document of their own. */
function copySoundPrompts(db: Db) {
  for (const { name, promptWav, promptText } of storage.get('soundClonePrompt', 'records', [])) {
    const content = JSON.stringify({ url: promptWav, promptText })
    db.insert('INSERT INTO data_storage (biz, title, content) VALUES (?, ?, ?)', ['SoundPrompt', name ?? null, content])
  }
}

function addTaskTitles(db: Db) {
  addColumn(db, 'data_task', 'title TEXT')
  for (const { id, biz, modelConfig } of db.select('SELECT id, biz, modelConfig FROM data_task')) {
    db.execute('UPDATE data_task SET title = ? WHERE id = ?', [titleOf(biz, parse(modelConfig)), id])
  }
}

function titleOf(biz: string, modelConfig: Record<string, any>) {
  const name = (...members: string[]) => textToName(members.map(member => modelConfig[member] ?? '').join('_'))
  if (biz === 'SoundTts' || biz === 'SoundClone') return name('text')
  if (biz === 'VideoGen') return name('videoTemplateName', 'soundTtsText')
  if (biz === 'VideoGenFlow') return name('videoTemplateName', 'text')
  return ''
}

/** Speech and cloned speech became one kind of task. */
function joinSoundTasks(db: Db) {
  for (const row of db.select(`SELECT * FROM data_task WHERE biz IN ('SoundTts', 'SoundClone')`)) {
    const param = row.biz === 'SoundTts' ? 'ttsParam' : 'cloneParam'
    const modelConfig = { type: row.biz, [param]: parse(row.param), ...parse(row.modelConfig) }
    insertTask(db, {
      ...pick(row, [...serverAndState, 'title', 'result']),
      biz: 'SoundGenerate',
      param: '{}',
      modelConfig: JSON.stringify(modelConfig),
    })
    db.execute('DELETE FROM data_task WHERE id = ?', [row.id])
  }
}

/** Where the hub puts its files. What a model has said may end with such a name, too. */
const inFolderOfDay = /^.*\/\d{8}\/[^/]*$/

/** Until then only rows told what the hub has made: results of tasks, beside what these were given, and videos of avatars. */
function listMadeFiles(db: Db) {
  db.execute('CREATE TABLE IF NOT EXISTS hub_file (path TEXT PRIMARY KEY)')
  const rows = db.select(`
    SELECT result, jobResult, ifnull(modelConfig, '') || ifnull(param, '') given FROM data_task
    UNION ALL SELECT video, '', '' FROM data_video_template
    UNION ALL SELECT video, '', '' FROM live_avatar`)
  for (const { result, jobResult, given } of rows)
    for (const path of [result, jobResult].flatMap(record => pathsByHub(Buffer.from(record ?? ''))))
      if (inFolderOfDay.test(path) && !given.includes(basename(path)))
        db.execute('INSERT OR IGNORE INTO hub_file VALUES (?)', [path])
}

const serverAndState = [
  'serverName',
  'serverTitle',
  'serverVersion',
  'status',
  'statusMsg',
  'startTime',
  'endTime',
  'jobResult',
]

const pick = (row: Record<string, any>, names: string[]) => Object.fromEntries(names.map(name => [name, row[name]]))

function insertTask(db: Db, row: Record<string, SqlValue>) {
  const names = Object.keys(row)
  const marks = names.map(() => '?')
  db.insert(`INSERT INTO data_task (${names.join(', ')}) VALUES (${marks.join(', ')})`, Object.values(row))
}

/** One row that does not parse must not keep the database from opening for ever. */
const parse = (text: string) => recordOf(jsonOf(text))
