/*
 * Runs the database module on real SQLite files, in folders that `ownFolders` provides. Old files
 * are made by running the first migrations on a separate connection; `db.init` then brings them up
 * to date, and rows and schema are compared with the newest form. The module keeps one connection
 * for all tests, which `db.init` replaces and nothing here closes. So the order counts: the two
 * tests that need it unopened come first.
 */
import Database from 'better-sqlite3'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { SqlValue } from '../contract/request'
import { ownFolders } from '../test/folders'
import { ask } from './channels'
import { db } from './db'
import { migrations } from './migrations'
import { storage } from './storage'

/** A database as an earlier release left it, with the rows that people had when the older tables were in use. */
function oldDatabase(file: string, version: number) {
  const connection = new Database(file)
  const run = (sql: string, params: SqlValue[] = []) => connection.prepare(sql).run(params)
  // The migrations get this look-alike because `db` itself works on the connection of `db.init`.
  // Numbers are bound as floating point here; an INTEGER column such as that of the version turns
  // 3.0 back into 3.
  const early = {
    execute: (sql: string, params?: SqlValue[]) => void run(sql, params),
    insert: (sql: string, params?: SqlValue[]) => Number(run(sql, params).lastInsertRowid),
    select: (sql: string, params: SqlValue[] = []) => connection.prepare(sql).all(params) as Record<string, any>[],
  }
  run('CREATE TABLE migrate (id INTEGER PRIMARY KEY, version INTEGER)')
  for (const step of migrations.filter(step => step.version <= version)) {
    step.up(early)
    run('INSERT INTO migrate (version) VALUES (?)', [step.version])
    // Later steps move these rows to other tables. A file of version 3 leaves all of that to
    // `db.init`; for a higher one, the steps from 4 up to it have already run over the rows here.
    if (step.version === 3) addRows()
  }
  connection.close()

  function addRows() {
    const state = `'server', 'Server', '1.0', 'success', 'ok', 1700000000001, 1700000000002, '{"step":"End"}'`
    const columns = 'serverName, serverTitle, serverVersion, status, statusMsg, startTime, endTime, jobResult, param'
    run(`INSERT INTO data_sound_clone (${columns}, promptName, promptWav, promptText, text, resultWav)
      VALUES (${state}, '{"speed":2}', '小明', '/hub/p.wav', 'hm', 'Good day', '/hub/clone.wav')`)
    // A `param` that is no JSON must end as an empty `ttsParam` instead of stopping the migration.
    // The title made of this text loses its spaces and the slash.
    run(`INSERT INTO data_sound_tts (${columns}, text, resultWav) VALUES (${state}, 'not JSON', '你好 / 世界', NULL)`)
    run(`INSERT INTO data_video_gen (${columns}, videoTemplateId, soundType, soundCustomFile, resultMp4)
      VALUES (${state}, '{}', 7, 'soundCustom', '/hub/own.wav', '/hub/video.mp4')`)
    run(`INSERT INTO data_video_template (name, video) VALUES ('Anna', '/hub/anna.mp4')`)
  }
}

test('nothing is answered before the database is open', async () => {
  await expect(ask('db:select', 'SELECT 1', [])).rejects.toThrow('DBNotInitialized')
})

test('a package built for another Node.js is told apart from a damaged file', async () => {
  ownFolders()
  // The native part of the package is loaded with the first `Database` and then kept, so this
  // failure can only be provoked before a test has opened one. The error is no `SqliteError`, so
  // `open` replaces it with the translated hint.
  vi.spyOn(process, 'dlopen').mockImplementationOnce(() => {
    throw Object.assign(new Error('compiled against a different Node.js version'), { code: 'ERR_DLOPEN_FAILED' })
  })
  await expect(db.init()).rejects.toThrow('npm start')
})

test.each([3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14])('a database of version %i keeps its rows', async version => {
  const { dataRoot } = ownFolders()
  const prompt = { name: '小明', promptWav: '/hub/p.wav', promptText: 'hm' }
  mkdirSync(join(dataRoot, 'storage'))
  // Must exist before the old database is made, since the step that turns these voices into rows
  // may already run there.
  writeFileSync(join(dataRoot, 'storage/soundClonePrompt.json'), JSON.stringify({ records: [prompt] }))
  oldDatabase(join(dataRoot, 'database.db'), version)
  await db.init()

  const shared = {
    serverName: 'server',
    serverTitle: 'Server',
    serverVersion: '1.0',
    status: 'success',
    statusMsg: 'ok',
    startTime: 1700000000001,
    endTime: 1700000000002,
    jobResult: '{"step":"End"}',
    param: '{}',
    type: 1,
  }
  const tasks = db.select('SELECT * FROM data_task ORDER BY biz, id')
  expect(tasks.map(task => ({ ...task, modelConfig: JSON.parse(task.modelConfig) }))).toMatchObject([
    {
      ...shared,
      biz: 'SoundGenerate',
      title: 'Goodday',
      modelConfig: {
        type: 'SoundClone',
        cloneParam: { speed: 2 },
        promptName: '小明',
        promptWav: '/hub/p.wav',
        promptText: 'hm',
        text: 'Good day',
      },
      result: '{"url":"/hub/clone.wav"}',
    },
    {
      ...shared,
      biz: 'SoundGenerate',
      title: '你好世界',
      modelConfig: { type: 'SoundTts', ttsParam: {}, text: '你好 / 世界' },
      result: '{"url":null}',
    },
    {
      ...shared,
      biz: 'VideoGen',
      title: '_',
      modelConfig: { videoTemplateId: 7, soundType: 'soundCustom', soundCustomFile: '/hub/own.wav' },
      result: '{"url":"/hub/video.mp4"}',
    },
  ])
  expect(db.select('SELECT * FROM data_video_template')).toEqual([
    { id: 1, name: 'Anna', video: '/hub/anna.mp4', info: null },
  ])
  expect(db.select('SELECT biz, title, content FROM data_storage')).toEqual([
    { biz: 'SoundPrompt', title: '小明', content: '{"url":"/hub/p.wav","promptText":"hm"}' },
  ])
  expect(schema()).toEqual(latest)
})

const times = 'id createdAt updatedAt'
/**
 * Column names are compared in their order, so a migration that adds, drops or moves one needs a
 * change here. Indexes are not covered.
 */
const latest = {
  data_storage: `${times} biz title sort content`,
  data_task: `${times} biz status statusMsg startTime endTime serverName serverTitle serverVersion param jobResult modelConfig result title type`,
  data_video_template: 'id name video info',
  hub_file: 'path',
  live_avatar: `${times} name video info`,
  migrate: 'id version',
  workflow: `${times} name data thumb`,
  workflow_log: `${times} workflowId name seqId pauseByType pauseById data status statusMsg startTime endTime`,
}

const schema = () =>
  Object.fromEntries(
    db
      .select(
        `SELECT t.name, group_concat(c.name, ' ') columns FROM sqlite_master t, pragma_table_info(t.name) c
          WHERE t.type = 'table' AND t.name NOT LIKE 'sqlite_%' GROUP BY t.name`,
      )
      .map(table => [table.name, table.columns]),
  )

test('a new database has the whole schema, beside a user-data folder that holds its own', async () => {
  const { userData, dataRoot } = ownFolders()
  const greet = vi.fn(async () => {})
  await db.init(greet)
  // The first call finds no `migrate` table and greets. This one finds as many marks as
  // migrations, so it does not greet, and the count of transactions below stays at 1.
  await db.init(greet)
  expect(greet).toHaveBeenCalledOnce()
  expect(schema()).toEqual(latest)
  // SQLite counts the transactions there. A slow disk takes a second for each.
  expect(readFileSync(join(dataRoot, 'database.db')).readUInt32BE(24)).toBe(1)
  expect(db.select('SELECT version FROM migrate').map(row => row.version)).toEqual(migrations.map(step => step.version))

  // To SQLite, an empty file is an empty database. `locateFile` prefers this one, so the next
  // `init` migrates it from nothing and the row added to the former file is out of sight.
  writeFileSync(join(userData, 'database.db'), '')
  db.insert('INSERT INTO workflow (name) VALUES (?)', ['in the data root'])
  await db.init()
  expect(db.select('SELECT * FROM workflow')).toEqual([])
  expect(existsSync(join(dataRoot, 'database.db'))).toBe(true)
})

test('a migration that fails leaves nothing behind and runs again at the next start', async () => {
  ownFolders()
  let broken = true
  migrations.push({
    version: 1000,
    up: db => {
      // Comes before the throw, so that there is something to undo.
      db.execute('CREATE TABLE added (id INTEGER)')
      if (broken) throw new Error('no power')
    },
  })
  // `db.init` reads this same list: left in it, the step would run in the following tests, too.
  onTestFinished(() => void migrations.pop())
  await expect(db.init()).rejects.toThrow('no power')
  // The connection stays open although `init` threw. Only the inner transaction of version 1000
  // was undone; the versions before it were committed.
  expect(schema()).toEqual(latest)
  broken = false
  await db.init()
  expect(schema()).toEqual({ ...latest, added: 'id' })
})

test('statements answer ids, rows and counts over the channels', async () => {
  ownFolders()
  await db.init()
  const add = 'INSERT INTO workflow_log (pauseById, seqId) VALUES (?, ?)'
  // `pauseById` is a text column, so this also checks the binding: 5 has to come back as '5', not
  // as '5.0'. The 1.5 of the next row is no whole number and is bound unchanged.
  expect(await ask('db:insert', add, [5, 5])).toBe(1)
  expect(await ask('db:insert', add, [null, 1.5])).toBe(2)
  expect(await ask('db:first', 'SELECT pauseById, seqId FROM workflow_log', [])).toEqual({ pauseById: '5', seqId: 5 })
  expect(await ask('db:select', 'SELECT seqId FROM workflow_log ORDER BY id DESC', [])).toEqual([
    { seqId: 1.5 },
    { seqId: 5 },
  ])
  expect(await ask('db:update', 'UPDATE workflow_log SET seqId = 2', [])).toBe(2)
  expect(await ask('db:delete', 'DELETE FROM workflow_log WHERE id = ?', [9])).toBe(0)
  expect(await ask('db:first', 'SELECT * FROM workflow_log WHERE id = ?', [9])).toBeUndefined()
  await expect(ask('db:execute', 'SELECT', [])).rejects.toThrow('incomplete input')
})

// The paths differ from the stored ones in separator, case or JSON escaping: 'C:/hub/b.mp4' is
// found because `spellings` also tries it with backslashes, doubled as in JSON. '1234' stands only
// in the number column `sort`, which the search leaves out.
test.each([
  ['/hub/a.mp4', true],
  ['\\hub\\a.mp4', true],
  ['/HUB/A.mp4', true],
  ['C:\\hub\\b.mp4', true],
  ['C:/hub/b.mp4', true],
  ['/hub/"c" 100%.mp4', true],
  ['/hub/live "d".mp4', true],
  ['/hub/own.mp4', false],
  ['/hub/other.mp4', false],
  ['1234', false],
])('whether a row still names %s: %s', async (path, referenced) => {
  ownFolders()
  await db.init()
  db.insert('INSERT INTO live_avatar (video) VALUES (?)', ['/hub/a.mp4'])
  db.insert('INSERT INTO data_storage (content, sort) VALUES (?, 1234)', [JSON.stringify({ url: 'C:\\hub\\b.mp4' })])
  db.insert('INSERT INTO data_storage (content) VALUES (?)', [JSON.stringify({ url: '/hub/"c" 100%.mp4' })])
  storage.set('live', 'config', { background: '\\hub\\live "d".mp4' })
  // Its id is the exception passed below, so '/hub/own.mp4' counts as unnamed. The exception holds
  // for `live_avatar` alone; a row of `data_storage` with the same id still counts.
  const id = db.insert('INSERT INTO live_avatar (video) VALUES (?)', ['/hub/own.mp4'])
  expect(await ask('db:isFileReferenced', path, 'live_avatar', id)).toBe(referenced)
})
