import { createHash } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { MetricDefinition } from '@quorvane/operating-contracts'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { type DesignJobRow, handoffOf } from '../designs/design-job.ts'
import { dailyNumbers } from '../insights/daily-numbers.ts'
import { sourceKeyOf } from '../insights/reading-source.ts'
import { readingsWithin } from '../insights/recorded-readings.ts'
import { MIGRATIONS } from './migrations.ts'
import { Store } from './store.ts'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvane-migrations-'))
})
afterEach(() => rm(folder, { recursive: true, force: true }))

/** A folder as the release with so many steps left it. */
function writtenBy(steps: number, rows = '') {
  const db = new Database(join(folder, 'records.sqlite'))
  for (const step of MIGRATIONS.slice(0, steps)) db.exec(step)
  db.exec(rows)
  db.pragma(`user_version = ${steps}`)
  db.close()
}

const schemaOf = (store: Store) =>
  store.all('SELECT name, sql FROM sqlite_master WHERE sql IS NOT NULL ORDER BY name')

it('never edits a step that founders’ folders have taken', () => {
  const digests = MIGRATIONS.map(step => createHash('sha256').update(step).digest('hex').slice(0, 16))
  // A new step adds its digest here; a changed one belongs into a new step.
  expect(digests).toEqual([
    '3a4167650014b293',
    '7acebde1e33a9bd7',
    'b9239583e858907a',
    '27ebfb5c12e07972',
    '336801eeca0ffffe',
    'e5ef6b242759398e',
    'b1227d592b3e1a99',
    'c3a72c113d01beb2',
    'aaca8f9223ba61ce',
    '9e4bd5286c5c6acb',
    'c6005b6b33500b2a',
    '5bd1ab696e113ad5',
    'de78d3132447eb8c',
    '1584929d6185ad42',
    'b83df0e3f4e028ed',
    '0e1a22b7193a26af',
    '2c294e19f80e54db',
    '686017cada81cd59',
    '9c4db6139b26dfb8',
    '10a75cea659b7649',
    'ef3cccbe4cc9170f',
    'd9705f962c769125',
    '5240b491d0116b14',
    'a6a7917c6fdd704b',
    'b08ef6411f8ef7f5',
    '8c84999a91694872',
    '95c0a6ca4f40b8d7',
    '7990926a312883e8',
    '20fd13ec88b62025',
    '918494d187e8d58e',
    'b6e7855e7fd642ef',
    '271df392ae5e1fd5',
    'c4ea47f7f632e900',
    '0acee99c1cb88565',
    '70c7f65bfc65deef',
    'db3f50363b4260ef',
    '4e79a9f7345e3190',
    '4645bbbde5d1b2e4',
    '9f75f3051f73812e',
    '31a06e2037360a12',
    'b620b85d2bca37ce',
    'd65d07ec03908143',
    '361cd6b1d1cf9c7a',
    'fb8b66fafd2b5def',
    'd82b92d8ff37008d',
    'c8c36652a4b09c2a',
    '2c6db84ecda67bae',
    'e4977c9ffa11bb6a',
    '634a1f8d8f487b06',
    '1c07783dd60e1bfb',
    '2b323b08cce2c227',
    '6fc5ee656396f43f',
    '6a8bbf3cdfa280a8',
    '0dd578654ebbacd0',
    '693ca07ed60bf454',
    '42f458b2a04a985e',
    '89bb6f016430f679',
    '9cfb7f1ed0383f4c',
    '1ca1444ce5dc16e6',
    'd258408bd72866c3',
    'ddf2083948fc7403',
    'e54106f2e1755b51',
    '5ab07fbebdddd810',
    'ef1dc1182d942e3e',
    '99b8ab7fee94e363',
    '29f35d4d634be478',
    'c432fb1444237c3e',
    '22e0cf99a5753432',
    '44215d5ed7d6d027',
    '5994f2e6bffc8711',
    '237854c8ce2d1e84',
    'e58c78c673160404',
    'daf134d05c455360',
    '3badf30f512e8a5f',
    'e5a85feba382e6cc',
    'ee676b8d8250d42a',
    '43fde59ce31a80b1',
    '99602429f8502a8b',
    '1d0f5a2bde916dc0',
    '661596e15c96422c',
    '38dde7c180c55f6e',
    '15fcd60a2e1c60c3',
    '3483efa9bdfbba26',
    '4dd46c6814465851',
    'ad5f49e8feb7d480',
    '007c51762f609597',
    '29964cab075d4372',
    // Edited this once: it deleted what no later step could bring back whole. The next one mends what it can.
    'f5ba1f89eea36e09',
    '904211552aa24cfe',
    '45445f3c7f3dce2b',
    '72d5c21d9021395d',
    '31211134c8e10235',
    '0612cfdeac889eb9',
    '9733358b34d77d67',
    '511484685c3f9070',
    'fea566d6e18f4b7c',
    '74fbfcdc636aaa46',
    'cb7fe62cd8d83897',
    '552717fd08a01358',
    'bb8aab86a36179a7',
    '41ba4194a333fd81',
    '8fbc8d4f125d48fd',
    '5808146ab61c345c',
  ])
})

it.each(MIGRATIONS.map((_, index) => index + 1))('brings a folder of version %i up to date', version => {
  const now = () => new Date()
  const fresh = new Store(join(folder, 'fresh'), now)
  writtenBy(
    version,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '2026-12-25');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '2026-12-25')`,
  )
  const store = new Store(folder, now)
  expect(schemaOf(store)).toEqual(schemaOf(fresh))
  expect(store.get('SELECT owner_id, name FROM workspaces')).toEqual({ owner_id: 'a', name: 'Harbour' })
  store.close()
  fresh.close()
})

it('gives each room its kind, and keeps what belongs to it', () => {
  const talk = (id: string, kind: string, surface: string | null, initiative: string | null = null) =>
    `INSERT INTO conversations (id, workspace_id, kind, surface, objective, engine, model, initiative_id, created_at, updated_at)
     VALUES ('${id}', 'w', '${kind}', ${surface && `'${surface}'`}, 'x', 'claude', 'm', ${initiative && `'${initiative}'`}, '', '');`
  writtenBy(
    2,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${talk('i', 'mission', null)} ${talk('b', 'build', null, 'i')} ${talk('g', 'mission', 'growth')}
     ${talk('s', 'mission', 'company_setup')} ${talk('d', 'mission', 'company_discussion')}
     INSERT INTO messages (id, workspace_id, conversation_id, role, content, created_at, updated_at)
     VALUES ('m', 'w', 'b', 'User', 'Ahoy', '', '')`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT id, kind FROM conversations ORDER BY rowid')).toEqual([
    { id: 'i', kind: 'initiative' },
    { id: 'b', kind: 'build' },
    { id: 'g', kind: 'growth' },
    { id: 's', kind: 'setup' },
    { id: 'd', kind: 'discussion' },
  ])
  store.write(() => store.run(`DELETE FROM conversations WHERE id = 'i'`))
  expect(store.get('SELECT id FROM messages')).toBeUndefined()
  store.close()
})

it('tells the Builds that ended with their initiative from those that were completed', () => {
  const build = (id: string, run: string | null) =>
    `INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, completed_at, created_at, updated_at)
     VALUES ('${id}', 'w', 'build', 'x', 'claude', 'm', '2026', '', '');
     ${run ? `INSERT INTO runs (id, workspace_id, conversation_id, engine, model, status, exit_reason, created_at) VALUES ('${id}', 'w', '${id}', 'claude', 'm', ${run}, '');` : ''}`
  writtenBy(
    23,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${build('done', `'Completed', NULL`)} ${build('stopped', `'Stopped', 'stopped by close'`)} ${build('never begun', null)}`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT id, completed_at, cancelled_at FROM builds ORDER BY rowid')).toEqual([
    { id: 'done', completed_at: '2026', cancelled_at: null },
    { id: 'stopped', completed_at: null, cancelled_at: '2026' },
    { id: 'never begun', completed_at: null, cancelled_at: '2026' },
  ])
  store.close()
})

it('keeps what was agreed on an initiative when it moves beside the conversation', () => {
  const talk = (id: string, contract: string) =>
    `INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, contract, non_goals, created_at, updated_at)
     VALUES ('${id}', 'w', 'initiative', 'x', 'claude', 'm', ${contract}, '[]', '', '');`
  writtenBy(
    28,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${talk('agreed', `'{"target":"Ten"}'`)} ${talk('new', 'NULL')}`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT id, contract FROM initiatives')).toEqual([
    { id: 'agreed', contract: '{"target":"Ten"}' },
  ])
  expect(store.all('SELECT id FROM conversations')).toHaveLength(2)
  store.close()
})

it('keeps what each conversation is about, and the folder that its agent works in', () => {
  const talk = (id: string, kind: string, fields: string, values: string) =>
    `INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at, ${fields})
     VALUES ('${id}', 'w', '${kind}', 'x', 'claude', 'm', '', '', ${values});`
  writtenBy(
    37,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO automations (id, workspace_id, config, enabled, created_at, updated_at) VALUES ('support', 'w', '{}', 1, '', '');
     INSERT INTO cases (id, workspace_id, title, customer_ref, topic, state, revision, reported_at, updated_at)
       VALUES ('case', 'w', 'x', '', '', 'open', 1, '', '');
     INSERT INTO sales_records (id, workspace_id, kind, document, created_at, updated_at) VALUES ('lead', 'w', 'lead', '{}', '', '');
     ${talk('run', 'automation', 'automation_id, case_id', `'support', 'case'`)}
     ${talk('talk', 'sales', 'sales_record_id', `'lead'`)}
     ${talk('moved', 'initiative', 'working_directory, build_working_directory', `'/old', '/new'`)}
     ${talk('stayed', 'build', 'working_directory', `'/old'`)}`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT id, subject_id, working_directory FROM conversations ORDER BY rowid')).toEqual([
    { id: 'run', subject_id: 'support', working_directory: null },
    { id: 'talk', subject_id: 'lead', working_directory: null },
    { id: 'moved', subject_id: null, working_directory: '/new' },
    { id: 'stayed', subject_id: null, working_directory: '/old' },
  ])
  expect(store.all('SELECT id, case_id FROM investigations')).toEqual([{ id: 'run', case_id: 'case' }])
  store.close()
})

it('keeps every design when its second copy goes', () => {
  writtenBy(
    39,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
     VALUES ('i', 'w', 'initiative', 'x', 'claude', 'm', '', '');
     INSERT INTO artifacts (id, workspace_id, title, type, version_id, created_at, updated_at)
     VALUES ('d', 'w', 'Board', 'studio_design_handoff', 'v', '', '');
     INSERT INTO artifact_versions (id, workspace_id, artifact_id, content, content_hash, source, created_at)
     VALUES ('v', 'w', 'd', '{"checkpoint":2}', 'x', 'agent', '');
     INSERT INTO design_jobs (id, workspace_id, mission_id, title, prompt, status, handoff, result, created_at, updated_at)
     VALUES ('done', 'w', 'i', 'Board', 'x', 'review', '{"checkpoint":2}', '{"versionId":"v"}', '', ''),
       ('asked', 'w', 'i', 'Other', 'x', 'queued', NULL, NULL, '', '')`,
  )
  const store = new Store(folder, () => new Date())
  const designs = store.all<DesignJobRow>('SELECT * FROM design_jobs ORDER BY rowid')
  expect(designs.map(design => [design.title, handoffOf(store, design)])).toEqual([
    ['Board', { checkpoint: 2 }],
    ['Other', null],
  ])
  store.close()
})

it.each([
  ['before the update', 0, ''],
  [
    'after one that took its goals along',
    1,
    `UPDATE work_items SET mission_id = NULL, document = json_set(document, '$.missionId', NULL) WHERE mission_id = 'b'`,
  ],
])('lets the tasks of a Build without an initiative stand alone, but not its goals, %s', (_, taken, then) => {
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('They stand alone')) + taken,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
     VALUES ('b', 'w', 'build', 'x', 'claude', 'm', '', ''), ('i', 'w', 'initiative', 'x', 'claude', 'm', '', '');
     INSERT INTO work_items (id, workspace_id, mission_id, status, document, created_at, updated_at)
     VALUES ('onions', 'w', 'b', 'backlog', '{"missionId":"b"}', '', ''),
       ('prices', 'w', 'i', 'backlog', '{"missionId":"i"}', '', ''),
       ('links', 'w', 'b', 'backlog', '{"missionId":"b","goal":{}}', '', '');
     INSERT INTO changes (workspace_id, entity, record_id, mission_id, created_at)
     SELECT 'w', 'work_item', id, mission_id, '' FROM work_items;
     ${then}`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT mission_id, document FROM work_items ORDER BY rowid')).toEqual([
    { mission_id: null, document: '{"missionId":null}' },
    { mission_id: 'i', document: '{"missionId":"i"}' },
    { mission_id: 'b', document: '{"missionId":"b","goal":{}}' },
  ])
  store.close()
})

it('lets a series’ post give way that waited beside one that the founder had approved of its film', () => {
  const post = (id: string, status: string, film: string, reason: string | null, accountId = 'li') =>
    `INSERT INTO actions (id, workspace_id, type, risk, payload, action_hash, status, created_at)
       VALUES ('${id}', 'w', 'publish_social_post', '', '${JSON.stringify({ reason, intent: { media: [{ mediaId: film }], destinations: [{ accountId }] } })}', '', '${status}', '');
     INSERT INTO social_posts (id, workspace_id, action_id, revision, deliveries, created_at) VALUES ('${id}', 'w', '${id}', 1, '', '');
     INSERT INTO notifications (id, workspace_id, kind, title, body, route, waits_for, created_at)
       VALUES ('${id}', 'w', '', '', '', '', '${id}', '');`
  const series = (film: string) =>
    `${post(`of ${film}`, 'Pending', film, 'The program produced it.')}
     INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
       VALUES ('${film}', 'w', 'production', '', '', '', '', '');
     INSERT INTO creative_runs (id, workspace_id, revision, paused, brief, created_at, updated_at) VALUES ('${film}', 'w', 1, 0, '{}', '', '');
     INSERT INTO program_slots (run_id, workspace_id, program_id, version_id, post_id, film_id, created_at)
       VALUES ('${film}', 'w', 'p', '', 'of ${film}', '${film}', '');`
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('waited beside one that the founder')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO content_programs (id, workspace_id, revision, state, document, created_at) VALUES ('p', 'w', 1, '', '{}', '');
     ${series('depth')} ${series('payment')} ${post('own', 'Approved', 'depth', null)}
     ${post('elsewhere', 'Executed', 'payment', null, 'ig')}`,
  )
  const store = new Store(folder, () => new Date())
  expect(
    store.all(`SELECT a.id, status, read_at IS NULL AS isNews, post_id FROM actions a JOIN notifications ON waits_for = a.id
      LEFT JOIN program_slots s ON post_id = a.id ORDER BY a.rowid`),
  ).toEqual([
    { id: 'of depth', status: 'Superseded', isNews: 0, post_id: null },
    { id: 'of payment', status: 'Pending', isNews: 1, post_id: 'of payment' },
    { id: 'own', status: 'Approved', isNews: 1, post_id: null },
    { id: 'elsewhere', status: 'Executed', isNews: 1, post_id: null },
  ])
  store.close()
})

it('tells the day that a founder chose for a lead from that of the next follow-up', () => {
  const lead = (dueDate: string, ...said: [kind: string, at: string][]) =>
    `INSERT INTO sales_records (id, workspace_id, kind, document, created_at, updated_at) VALUES (hex(randomblob(9)), 'w', 'lead',
       '${JSON.stringify({ dueDate, activities: said.map(([kind, at]) => ({ kind, at })) })}', '', '2026-03-12T12:00:00.000Z');`
  const first = ['sent', '2026-03-10T23:30:00.000Z'] as const
  // In the morning there, Greenwich still has yesterday.
  vi.stubEnv('TZ', 'Pacific/Kiritimati')
  onTestFinished(() => void vi.unstubAllEnvs())
  const today = new Date().toLocaleDateString('sv')
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('which days a founder chose')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO sales_records (id, workspace_id, kind, document, created_at, updated_at)
     VALUES ('p', 'w', 'pipeline', '{"cadenceDays":[3,7]}', '', '');
     ${lead('2026-03-14', [...first])} ${lead('2026-03-20', [...first])} ${lead('2026-03-13', [...first], ['reply', ''])}
     ${lead('2026-03-27', [...first], ['reply', ''], [...first], ['sent', '2026-03-20T08:00:00.000Z'], ['note', ''])}
     ${lead('2026-03-10')} ${lead('9999-03-20', [...first], ['reply', ''])} ${lead(today, [...first], ['reply', ''])}
     ${lead('2026-03-14', ['sent', '2026-03-10T08:00:00.000Z'])} ${lead('2026-03-13', [...first])}
     ${lead('2026-03-27', [...first], ['sent', '2026-03-20T08:00:00.000Z'], ['sent', '2026-03-21T08:00:00.000Z'])}`,
  )
  const store = new Store(folder, () => new Date())
  const leads = store.all<{ document: string }>(
    `SELECT document FROM sales_records WHERE kind = 'lead' ORDER BY rowid`,
  )
  const chosen = leads.map(({ document }) => JSON.parse(document).chosenDay)
  // Of those in between, the record itself tells more. The last two moved on that day, and got one more letter the day after.
  expect(chosen).toEqual([
    null,
    undefined,
    undefined,
    null,
    undefined,
    '9999-03-20',
    undefined,
    '2026-03-14',
    null,
    null,
  ])
  store.close()
})

it('wakes no old talk that a network’s own notice had ended', () => {
  const talk = (id: string, daysAgo: number, seconds: number) => {
    const asked = Date.now() - daysAgo * 86_400_000
    const words = [
      { direction: 'in', createdAt: new Date(asked).toISOString() },
      { direction: 'out', createdAt: new Date(asked + seconds * 1000).toISOString() },
    ]
    return `INSERT INTO inbox_threads (id, workspace_id, kind, account_id, external_id, listed, words, created_at)
       VALUES ('${id}', 'w', 'conversation', 'ig', '${id}', '{}', '${JSON.stringify(words)}', '');`
  }
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('only a network’s own notice')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${talk('old', 30, 3)} ${talk('new', 2, 3)} ${talk('answered', 30, 60)}`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT id FROM inbox_threads WHERE done_at IS NOT NULL')).toEqual([{ id: 'old' }])
  store.close()
})

it('tells what the founder turned down from what they took back, and from what was no longer needed', () => {
  const rejected = (reason: string | null, result: string | null = null) =>
    `INSERT INTO actions (id, workspace_id, type, risk, payload, action_hash, status, rejection_reason, result_summary, created_at)
     VALUES (hex(randomblob(9)), 'w', 'start_build', 'Write', '{}', '', 'Rejected', ${reason && `'${reason}'`}, ${result && `'${result}'`}, '');`
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('what “Rejected” stood for')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${rejected(null)} ${rejected('On Thursday')} ${rejected('Cancelled.')}
     ${rejected(null, 'Cancelled before it went out.')} ${rejected('The initiative was closed.')}`,
  )
  const store = new Store(folder, () => new Date())
  expect(
    store.all<{ ending: string }>('SELECT ending FROM actions ORDER BY rowid').map(row => row.ending),
  ).toEqual(['turned down', 'turned down', 'taken back', 'taken back', 'not needed'])
  store.close()
})

it('keeps every long text that moves to the end of its row', () => {
  writtenBy(
    40,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, logo, created_at)
     VALUES ('w', 'a', 'harbour', 'Harbour', x'89504e47', ''), ('x', 'a', 'quay', 'Quay', NULL, '');
     INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
     VALUES ('b', 'w', 'build', 'x', 'claude', 'm', '', '');
     INSERT INTO builds (id, workspace_id, diff, task_id) VALUES ('b', 'w', '+ berth', 'task');
     INSERT INTO design_jobs (id, workspace_id, mission_id, title, prompt, reference_context, status, created_at, updated_at)
     VALUES ('d', 'w', 'b', 'Board', 'Draw it', 'Calm', 'queued', '', '')`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT hex(logo) AS logo FROM workspaces ORDER BY rowid')).toEqual([
    { logo: '89504E47' },
    { logo: '' },
  ])
  expect(store.get('SELECT diff, task_id FROM builds')).toEqual({ diff: '+ berth', task_id: 'task' })
  expect(store.get('SELECT prompt, reference_context AS context FROM design_jobs')).toEqual({
    prompt: 'Draw it',
    context: 'Calm',
  })
  store.close()
})

it('names the discussion and the case that earlier work came from', () => {
  const talk = (id: string, kind: string) =>
    `INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
     VALUES ('${id}', 'w', '${kind}', 'x', 'claude', 'm', '', '');`
  const work = (id: string, mission: string | null, ...refs: string[]) => {
    const document = { title: id, evidence: refs.map(ref => ({ kind: 'session', label: 'From', ref })) }
    return `INSERT INTO work_items (id, workspace_id, mission_id, status, document, created_at, updated_at)
      VALUES ('${id}', 'w', ${mission && `'${mission}'`}, 'backlog', '${JSON.stringify(document)}', '', '');`
  }
  writtenBy(
    46,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO cases (id, workspace_id, title, customer_ref, topic, state, revision, reported_at, updated_at)
       VALUES ('case', 'w', 'x', '', '', 'open', 1, '', '');
     ${talk('talk', 'discussion')} ${talk('look', 'automation')} ${talk('plan', 'initiative')}
     INSERT INTO investigations (id, workspace_id, case_id) VALUES ('look', 'w', 'case');
     ${work('goal', 'talk')} ${work('idea', null, 'talk')} ${work('bug', null, 'look', 'plan')}`,
  )
  const store = new Store(folder, () => new Date())
  const rows = store.all<{ document: string; source: string | null }>(
    'SELECT document, source_discussion_id AS source FROM work_items ORDER BY rowid',
  )
  expect(rows.map(({ source }) => source)).toEqual(['talk', 'talk', null])
  expect(JSON.parse(rows[2]!.document)).toEqual({
    title: 'bug',
    evidence: [
      { kind: 'case', label: 'From', ref: 'case' },
      { kind: 'session', label: 'From', ref: 'plan' },
    ],
  })
  store.close()
})

it('leaves the folder of a newer version alone', () => {
  writtenBy(1)
  const db = new Database(join(folder, 'records.sqlite'))
  db.pragma('user_version = 999')
  db.close()
  expect(() => new Store(folder, () => new Date())).toThrow('They were written by a newer Quorvane.')
})

it('ends the Builds that still wait to build what is no longer wanted', () => {
  const waiting = (id: string, status: string) =>
    `INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
     VALUES ('${id}', 'w', 'build', 'x', 'claude', 'm', '', '');
     INSERT INTO work_items (id, workspace_id, status, document, created_at, updated_at)
     VALUES ('${id}', 'w', '${status}', '{}', '', '');
     INSERT INTO builds (id, workspace_id, task_id) VALUES ('${id}', 'w', '${id}');`
  writtenBy(
    51,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${waiting('wanted', 'ready')} ${waiting('dropped', 'cancelled')}`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT id FROM builds WHERE cancelled_at IS NOT NULL')).toEqual([{ id: 'dropped' }])
  expect(store.all('SELECT conversation_id AS id FROM conversation_events')).toEqual([{ id: 'dropped' }])
  store.close()
})

it('keeps one profile a company, the one that the founder edited last, and the others as documents', () => {
  const profile = (id: string, workspace: string, ...sources: string[]) =>
    [
      `INSERT INTO artifacts (id, workspace_id, title, type, section, version_id, created_at, updated_at)
       VALUES ('${id}', '${workspace}', 'Harbour', 'company_profile', 'now', '${id}', '', '');`,
      ...sources.map(
        (source, index) =>
          `INSERT INTO artifact_versions (id, workspace_id, artifact_id, content, content_hash, source, created_at)
           VALUES ('${index ? id + index : id}', '${workspace}', '${id}', 'x', '', '${source}', '');`,
      ),
    ].join('\n')
  writtenBy(
    53,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES
       ('w', 'a', 'harbour', 'Harbour', ''), ('v', 'a', 'quay', 'Quay', '');
     ${profile('founder', 'w', 'founder')} ${profile('corrected', 'w', 'agent', 'founder')} ${profile('agent', 'w', 'agent')}
     ${profile('older', 'v', 'agent')} ${profile('newer', 'v', 'agent')}`,
  )
  const store = new Store(folder, () => new Date())
  const notInUse = { title: 'Harbour (not in use)', type: 'document' }
  const inUse = { title: 'Harbour', type: 'company_profile' }
  expect(store.all('SELECT id, title, type FROM artifacts ORDER BY rowid')).toEqual([
    { id: 'founder', ...notInUse },
    { id: 'corrected', ...inUse },
    { id: 'agent', ...notInUse },
    { id: 'older', ...notInUse },
    { id: 'newer', ...inUse },
  ])
  store.close()
})

it('lets agents listen again whose source was disconnected and connected anew', () => {
  const step = MIGRATIONS.findIndex(sql => sql.includes('former_connections'))
  const company = (id: string) =>
    `INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('${id}', 'a', '${id}', 'x', '');
     INSERT INTO automations (id, workspace_id, config, enabled, created_at, updated_at)
       VALUES ('agent of ${id}', '${id}', '{"connectionId":"gone","eventSource":"cx:gone"}', 1, '', '');`
  writtenBy(
    step,
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     ${company('back')} ${company('still away')}
     INSERT INTO connections (id, workspace_id, kind, slug, configuration, revision, last_check, created_at)
       VALUES ('new', 'back', 'gmail', 'gmail', '{}', '', '{}', '')`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT config FROM automations ORDER BY rowid')).toEqual([
    { config: '{"connectionId":"new","eventSource":"cx:new"}' },
    { config: '{"connectionId":"gone","eventSource":"cx:gone"}' },
  ])
  expect(store.all('SELECT workspace_id, slug, id FROM former_connections')).toEqual([
    { workspace_id: 'still away', slug: 'company-mcp', id: 'gone' },
  ])
  store.close()
})

it.each([
  {
    how: 'with capital letters',
    step: 'however its address is typed',
    first: 'ada@x.example',
    later: 'Ada@x.example',
    one: 'ada@x.example',
    kept: ['again', 'before'],
  },
  {
    how: 'with other dots',
    step: 'same with other dots',
    first: 'ada.b@gmail.com',
    later: 'a.dab+shop@googlemail.com',
    one: 'adab@gmail.com',
    kept: ['again', 'before'],
  },
  {
    how: 'without its dots before',
    step: 'same with other dots',
    first: 'adab@gmail.com',
    later: 'ada.b@gmail.com',
    one: 'adab@gmail.com',
    kept: ['before', 'twice'],
  },
])(
  'knows a mailbox again that was typed $how, and goes on where it was read last',
  ({ step, first, later, one, kept }) => {
    const row = (id: string, source: string, thread: string) =>
      `INSERT INTO cases (id, workspace_id, title, customer_ref, topic, state, revision, reported_at, updated_at, source, external_id)
       VALUES ('${id}', 'w', 'x', '', '', 'open', 1, '', '', 'mailto:${source}', '${thread}');`
    writtenBy(
      MIGRATIONS.findIndex(sql => sql.includes(step)),
      `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO support_imports (workspace_id, source, cursor, last_completed_at)
       VALUES ('w', 'mailto:${first}', 'old', '2026-01-01'), ('w', 'mailto:${later}', 'new', '2026-02-01');
     ${row('before', first, '1')} ${row('twice', first, '2')} ${row('again', later, '2')}`,
    )
    const store = new Store(folder, () => new Date())
    const source = `mailto:${one}`
    expect(store.all('SELECT source, cursor FROM support_imports')).toEqual([{ source, cursor: 'new' }])
    expect(store.all('SELECT id FROM cases WHERE source = ? ORDER BY id', source)).toEqual(
      kept.map(id => ({ id })),
    )
    store.close()
  },
)

it('takes what stood below its task when a Build last ended for what that was told', () => {
  const task = (id: string, parent: string, day: number) =>
    `INSERT INTO work_items (id, workspace_id, parent_id, status, document, created_at, updated_at)
       VALUES ('${id}', 'w', ${parent}, 'ready', '{}', '2026-01-0${day}', '');`
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('CREATE TABLE told_tasks')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${['i', 'b']
       .map(
         id => `INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
           VALUES ('${id}', 'w', 'build', 'x', 'claude', 'x', '', '');`,
       )
       .join('\n')}
     ${task('prices', 'NULL', 1)} ${task('winter', `'prices'`, 1)} ${task('late', `'winter'`, 4)}
     INSERT INTO builds (id, workspace_id, task_id, diff) VALUES ('b', 'w', 'prices', '');
     INSERT INTO runs (id, workspace_id, conversation_id, engine, model, status, created_at, finished_at) VALUES
       ('first', 'w', 'b', 'claude', 'x', 'Completed', '', '2026-01-02'), ('last', 'w', 'b', 'claude', 'x', 'Completed', '', '2026-01-03');
     INSERT INTO conversation_events (id, workspace_id, conversation_id, type, title, resource_id, created_at)
       VALUES ('e', 'w', 'i', 'build_finished', 'x', 'b', '2026-01-02');`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT task_id FROM told_tasks ORDER BY task_id')).toEqual([
    { task_id: 'prices' },
    { task_id: 'winter' },
  ])
  expect(store.get(`SELECT metadata ->> 'runId' AS runId FROM conversation_events`)).toEqual({
    runId: 'first',
  })
  store.close()
})

it('knows which of two designs failed that an agent was to hear of', () => {
  const failed = (id: string, title: string, asked: number) =>
    `INSERT INTO design_jobs (id, workspace_id, mission_id, title, prompt, status, failure, asked, created_at, updated_at)
       VALUES ('${id}', 'w', 'i', '${title}', '', 'failed', 'No tool.', ${asked}, '', '');
     INSERT INTO messages (id, workspace_id, conversation_id, role, content, created_at, updated_at)
       VALUES ('told-${id}', 'w', 'i', 'User', 'Design failed: ${title}. No tool.', '', '');
     INSERT INTO conversation_events (id, workspace_id, conversation_id, type, title, created_at)
       VALUES ('told-${id}', 'w', 'i', 'design', 'Design failed: ${title}', '');`
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('The failure of a design')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
       VALUES ('i', 'w', 'initiative', 'x', 'claude', 'x', '', '');
     ${failed('board', 'Board', 1)} ${failed('prices', 'Prices', 2)}`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT id, resource_id FROM conversation_events ORDER BY id')).toEqual([
    { id: 'told-board', resource_id: 'board' },
    { id: 'told-prices', resource_id: 'prices' },
  ])
  store.close()
})

it('goes on showing the latest numbers that somebody had read from the tool server', () => {
  const read = (nth: number, day: string, value: number | null, filters = '{}') => {
    const content = JSON.stringify({
      source: { label: 'Harbour tools', system: 'one' },
      query: { period: { start: `${day}T00:00:00Z`, end: `${day}T23:00:00Z` }, filters: JSON.parse(filters) },
      definitions: [{ id: 'visits', format: 'count' }, { id: 'calls' }],
      result: { generatedAt: day, readings: [{ metricId: 'calls' }, { metricId: 'visits', value }] },
    })
    return `INSERT INTO artifacts (id, workspace_id, type, title, tags, version_id, created_at, updated_at)
        VALUES ('a${nth}', 'w', 'business_measurement', '', '[]', 'v${nth}', '2026-12-2${nth}', '');
      INSERT INTO artifact_versions (id, workspace_id, artifact_id, content, content_hash, source, created_at)
        VALUES ('v${nth}', 'w', 'a${nth}', '${content}', '', 'agent', '');`
  }
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('CREATE TABLE daily_numbers')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${read(1, '2026-12-18', 7)} ${read(2, '2026-12-19', 8)} ${read(3, '2026-12-20', null)}
     ${read(4, '2025-12-20', 1)} ${read(5, '2026-12-21', 2, '{"plan":"paid"}')}`,
  )
  const store = new Store(folder, () => new Date())
  expect(dailyNumbers(store, 'w')).toEqual([
    {
      source: { label: 'Harbour tools', system: 'one' },
      definition: { id: 'visits', format: 'count' },
      period: { start: '2026-12-19T00:00:00Z', end: '2026-12-19T23:00:00Z' },
      generatedAt: '2026-12-19',
      reading: { metricId: 'visits', value: 8 },
    },
  ])
  store.close()
})

it('remembers which accounts were switched off', () => {
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('ADD COLUMN switched_off')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO publishing (workspace_id, connection_id, accounts, selected, revision)
       VALUES ('w', 'c', '[{"id":"li"},{"id":"x"},{"id":"ig"}]', '["x"]', 1);`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT switched_off FROM publishing')).toEqual([{ switched_off: '["li","ig"]' }])
  store.close()
})

it('takes a letter to a lead for an agent’s that came while one was at work, and others for the founder’s', () => {
  const draft = (id: string, at: string) => {
    const activities = [
      { kind: 'note', text: 'Met.', at: '2026-12-20T08:00:00Z' },
      { kind: 'draft', text: 'Hi', at },
    ]
    return `INSERT INTO sales_records (id, workspace_id, kind, document, created_at, updated_at)
      VALUES ('${id}', 'w', 'lead', '${JSON.stringify({ activities })}', '', '');`
  }
  const run = (id: string, from: string, to: string | null) =>
    `INSERT INTO runs (id, workspace_id, conversation_id, engine, model, status, created_at, finished_at)
      VALUES ('${id}', 'w', 'i', 'claude', 'x', 'Completed', '${from}', ${to && `'${to}'`});`
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('what the founder wrote to a lead')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
       VALUES ('i', 'w', 'automation', 'x', 'claude', 'x', '', '');
     ${run('daily', '2026-12-20T08:00:00Z', '2026-12-20T08:10:00Z')} ${run('now', '2026-12-21T08:00:00Z', null)}
     ${draft('agents', '2026-12-20T08:05:00Z')} ${draft('founders', '2026-12-20T09:00:00Z')}
     ${draft('latest', '2026-12-21T08:05:00Z')}`,
  )
  const store = new Store(folder, () => new Date())
  const proposed = `SELECT id, document ->> '$.activities[1].proposed.text' AS proposed FROM sales_records ORDER BY id`
  expect(store.all(proposed)).toEqual([
    { id: 'agents', proposed: 'Hi' },
    { id: 'founders', proposed: null },
    { id: 'latest', proposed: 'Hi' },
  ])
  store.close()
})

it('knows to whom letters to a lead go since somebody else answered', () => {
  const told = (kind: string, address: string) => ({
    kind,
    text: `Answered from ${address}. Messages go there now, and no longer to ann@club.example.`,
  })
  const activities = [told('stage', 'bo@club.example'), told('stage', 'cy@club.example'), told('note', 'x')]
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('.followedTo')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO sales_records (id, workspace_id, kind, document, created_at, updated_at)
       VALUES ('ann', 'w', 'lead', '${JSON.stringify({ activities })}', '', ''), ('eve', 'w', 'lead', '{"activities":[]}', '', '');`,
  )
  const store = new Store(folder, () => new Date())
  expect(
    store.all(
      `SELECT a.key, a.value ->> '$.followedTo' AS "to" FROM sales_records, json_each(document, '$.activities') a`,
    ),
  ).toEqual([
    { key: 0, to: null },
    { key: 1, to: 'cy@club.example' },
    { key: 2, to: null },
  ])
  store.close()
})

type Told = [
  source: string,
  day: number,
  value: number,
  more?: { days?: number; time?: string; run?: string },
]
const dayByDay = (name: (day: number) => string, value = 100): Told[] =>
  [1, 2, 3].map(day => [name(day), day, value])

it.each<[string, number, Told[], Told]>([
  [
    'days that their sources name, and their month',
    3000,
    [
      ...dayByDay(day => `Stripe, charges of March ${day}`),
      ['Stripe, payouts in all of March', 31, 3000, { days: 31 }],
    ],
    ['stripe, charges of March 31', 31, 90],
  ],
  [
    'a day that was looked at again',
    120,
    [
      ['Stripe, charges till noon', 3, 70, { run: 'noon' }],
      ['Stripe, payout list', 3, 110, { time: '20:00', run: 'evening' }],
    ],
    ['Stripe, balance page', 3, 120, { time: '22:00' }],
  ],
  [
    'yesterday, and today so far, in one look',
    230,
    dayByDay(day => `Stripe, all of March ${day}`).flatMap(([source, day, value]): Told[] => [
      [source, day, value, { time: '07:59', run: `${day}` }],
      [`Stripe, March ${day + 1} so far`, day, 20, { time: '16:00', run: `${day}` }],
    ]),
    ['Stripe, March 4 so far', 3, 30, { time: '17:00' }],
  ],
  [
    'two accounts of one service',
    1000,
    [...dayByDay(() => 'Stripe, EU account'), ...dayByDay(() => 'Stripe, US account', 200)],
    ['Stripe, US account', 4, 100],
  ],
  [
    'two accounts on their first day',
    350,
    [
      ['Stripe, EU account', 3, 100],
      ['Stripe, US account', 3, 200, { time: '12:05' }],
    ],
    ['Stripe, US account', 3, 250, { time: '14:00' }],
  ],
  [
    'two accounts whose days are named',
    950,
    [
      ...dayByDay(day => `Stripe, EU account, March ${day}`),
      ...dayByDay(day => `Stripe, US account, March ${day}`, 200),
    ],
    ['Stripe, EU account, March 3', 3, 150, { time: '14:00' }],
  ],
  [
    'sources that share a word',
    650,
    [
      ...dayByDay(day => `Website, visits of March ${day}`),
      ...dayByDay(day => `Partner website, report of March ${day}`),
    ],
    ['Website, visits of March 4', 4, 50],
  ],
  ['a source without a comma', 310, dayByDay(() => 'Till'), ['till', 3, 110, { time: '14:00' }]],
])('sums up %s', (_, sum, before, next) => {
  const reading = (
    [source, day, value, { days = 1, time = '12:00', run = `${day}` } = {}]: Told,
    id: number,
  ) =>
    `INSERT INTO readings (id, workspace_id, metric_id, value, days, source, source_key, run_id, observed_at, created_at)
       VALUES ('${id}', 'w', 'm', ${value}, ${days}, '${source}', '~${source}', '${run}', '2026-03-${`${day}`.padStart(2, '0')}T${time}:00.000Z', '');`
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('charges of March 3')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO metrics (id, workspace_id, definition, created_at) VALUES ('m', 'w', '{}', '');
     ${before.map(reading).join('\n')}`,
  )
  const store = new Store(folder, () => new Date())
  const key = sourceKeyOf(store, 'm', { source: next[0], isNew: false, isAdded: true })
  store.write(() => {
    store.run(reading(next, before.length))
    store.run('UPDATE readings SET source_key = ? WHERE id = ?', key, `${before.length}`)
  })
  const total = { aggregation: 'total', id: 'm' } as MetricDefinition
  const march = {
    start: '2026-03-01T08:00:00Z',
    end: '2026-04-01T07:00:00Z',
    timezone: 'America/Los_Angeles',
  }
  const counted = readingsWithin(store, total, march)
  expect(counted.reduce((all, { value }) => all + value, 0)).toBe(sum)
  store.close()
})

it('lets whoever waits in a case wait on, under a post also behind others, and nobody who was answered', () => {
  const kept = (caseId: string, source: string, customer: string, said: [string, string, string?, 1?][]) =>
    `INSERT INTO cases (id, workspace_id, title, customer_ref, topic, state, revision, reported_at, updated_at, source)
       VALUES ('${caseId}', 'w', '', '${customer}', '', 'open', 1, '', '', '${source}');
     ${said
       .map(
         ([author, content, writer, aside = 0]) =>
           `INSERT INTO case_messages (id, workspace_id, case_id, author, writer, aside, content, written_at)
            VALUES ('${caseId} ${content}', 'w', '${caseId}', '${author}', ${writer ? `'${writer}'` : 'NULL'}, ${aside}, '${content}', '2026-03-01');`,
       )
       .join('\n')}`
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('RENAME COLUMN aside')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     ${kept('post', 'inbox', 'Per, Per Holm, Bo', [
       ['customer', 'Per: Broken!'],
       ['customer', 'Per Holm: How much?'],
       ['support', 'Ten.', 'Support to Per Holm', 1],
       ['customer', 'Bo: Nice!'],
     ])}
     ${kept('thanked', 'inbox', 'Cy', [
       ['customer', 'Cy: Lost!'],
       ['customer', 'Eva: Lovely!'],
       ['support', 'Thanks!', 'Support to Eva', 1],
     ])}
     INSERT INTO inbox_threads (id, workspace_id, kind, account_id, external_id, listed, words, case_id, created_at)
       VALUES ('t', 'w', 'comments', 'ig', 'p', '{}', '[]', 'post', ''),
         ('u', 'w', 'comments', 'ig', 'q', '{}', '[]', 'thanked', '');
     ${kept('asked', 'mailto:x', 'ann@x', [
       ['customer', 'A berth?'],
       ['support', 'Is one free?', 'Support to per@x', 1],
     ])}
     ${kept('answered', 'mailto:x', 'bob@x', [
       ['customer', 'A crane?'],
       ['support', 'No.'],
     ])}`,
  )
  const store = new Store(folder, () => new Date())
  expect(
    store.all(`SELECT writer, content FROM case_messages WHERE author = 'customer' AND NOT settled`),
  ).toEqual([
    { writer: 'Per', content: 'Broken!' },
    { writer: 'Bo', content: 'Nice!' },
    { writer: 'Cy', content: 'Lost!' },
    { writer: null, content: 'A berth?' },
  ])
  store.close()
})

it('leads earlier news of an automation’s talk to its latest run, and leaves all others', () => {
  writtenBy(
    MIGRATIONS.findIndex(step => step.includes('News of an automation’s talk')),
    `INSERT INTO accounts (id, email, created_at) VALUES ('a', 'ada@example.com', '');
     INSERT INTO workspaces (id, owner_id, slug, name, created_at) VALUES ('w', 'a', 'harbour', 'Harbour', '');
     INSERT INTO conversations (id, workspace_id, kind, objective, engine, model, created_at, updated_at)
       VALUES ('talk', 'w', 'automation', '', '', '', '', '');
     INSERT INTO runs (id, workspace_id, conversation_id, engine, model, status, created_at)
       VALUES ('z', 'w', 'talk', '', '', 'Failed', ''), ('b', 'w', 'talk', '', '', 'Completed', '');
     INSERT INTO notifications (id, workspace_id, kind, title, body, route, created_at)
       VALUES ('1', 'w', '', '', '', '/automations/runs/talk', ''), ('2', 'w', '', '', '', '/initiatives/talk', '');`,
  )
  const store = new Store(folder, () => new Date())
  expect(store.all('SELECT route FROM notifications ORDER BY id')).toEqual([
    { route: '/automations/runs/b' },
    { route: '/initiatives/talk' },
  ])
  store.close()
})
