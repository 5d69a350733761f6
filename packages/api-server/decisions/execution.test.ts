// Approved actions that reach outside, with an outside world that does as it is told.
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type ActionDefinition, defineAction } from '@quorvane/operating-contracts'
import Database from 'better-sqlite3'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { z } from 'zod'
import { Refusal } from '../refusal.ts'
import { connect, connectDevice, startTestServer, type TestServer, until } from '../testing/test-server.ts'
import { dispatchQueued } from './execution.ts'
import { type Dispatched, executor, type Settlement } from './executor.ts'
import { propose } from './propose.ts'

const sendLetter = defineAction({
  type: 'send_letter',
  risk: 'Write',
  name: 'a letter',
  payload: z.object({ to: z.string().min(1) }),
  title: () => 'Letter',
})

let folder: string
let server: TestServer
let token: string
/** What the post office was asked for, by the key of each request. */
let sent: string[]
/** What own records were told. */
let settled: string[]
let answer: (tryWrite: Dispatched['tryWrite']) => Promise<Settlement>
/** Whether the disk takes no record now. */
let fullWhile: () => boolean

const open = async () => {
  server = await startTestServer({
    folder,
    dispatchWaitMs: 200,
    executors: [
      executor(sendLetter, {
        place: () => '/letters',
        outside({ executionId, tryWrite }) {
          sent.push(executionId)
          return answer(tryWrite)
        },
        settled(_approved, { to }, state) {
          if (fullWhile()) throw new Database.SqliteError('database or disk is full', 'SQLITE_FULL')
          if (state === 'succeeded' && to === 'Nobody') throw new Error('No such record')
          settled.push(`${to} ${state}`)
        },
      }),
    ],
  })
}

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvane-executions-'))
  sent = []
  settled = []
  fullWhile = () => false
  await open()
})
afterEach(async () => {
  await server.close()
  await rm(folder, { recursive: true, force: true })
})

async function approveLetter(to = 'Ærø') {
  const founder = await server.founder('ada@example.com')
  token = founder.token
  const { client, workspaceSlug, workspace } = founder
  await connectDevice(client)
  const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Write' })
  const { services } = server.server
  const { id: actionId, actionHash: expectedActionHash } = services.store.write(touch =>
    propose(services, touch, { workspaceId: workspace.id, missionId: sessionId }, sendLetter, { to }),
  )
  const decide = () => client.decideAction.mutate({ actionId, decision: 'approve', expectedActionHash })
  const { dispatch } = await decide()
  await expect(decide()).rejects.toThrow('This was already decided.')
  const ledger = async (from = client) => (await from.getMission.query({ sessionId })).decisions[0]!
  return { client, workspaceId: workspace.id, dispatch, ledger, sessionId }
}

const never = () => new Promise<Settlement>(() => {})

it.each<[string, typeof answer, string, string, RegExp, boolean]>([
  [
    'succeeds',
    async () => ({ state: 'succeeded', summary: 'Posted.' }),
    'Executed',
    'succeeded',
    /^Posted/,
    false,
  ],
  [
    'is refused outside',
    async () => ({ state: 'failed', summary: 'No stamp.' }),
    'Failed',
    'failed',
    /^No stamp/,
    false,
  ],
  [
    'is refused before it leaves',
    () => Promise.reject(new Refusal('CONFLICT', 'No such address.')),
    'Failed',
    'failed',
    /^No such/,
    false,
  ],
  [
    'is sent, and the other side says no',
    tryWrite => tryWrite(() => Promise.reject(new Refusal('CONFLICT', 'Too heavy.'))),
    'Failed',
    'failed',
    /^Too heavy/,
    false,
  ],
  [
    'is sent, and a read after it is refused',
    tryWrite => tryWrite(async () => {}).then(() => Promise.reject(new Refusal('CONFLICT', 'Closed today.'))),
    'Approved',
    'unconfirmed',
    /answer got lost/,
    true,
  ],
  [
    'gets no answer',
    () => Promise.reject(new Error('socket hang up')),
    'Approved',
    'unconfirmed',
    /answer got lost/,
    true,
  ],
  ['takes its time', never, 'Approved', 'running', /^$/, false],
])('tells at once when it %s', async (_what, outside, status, state, summary, error) => {
  answer = outside
  const { dispatch, ledger } = await approveLetter()
  expect(dispatch).toMatchObject({ status, error })
  expect(dispatch?.resultSummary ?? '').toMatch(summary)
  expect(await ledger()).toMatchObject({ status, operationExecution: { state, attempts: 1 } })
  expect(sent).toHaveLength(1)
})

it('never repeats what was under way when the server ended; the founder settles it', async () => {
  answer = never
  const { workspaceId, ledger } = await approveLetter()
  await server.close()
  await open()
  const client = connect(server.address, token)
  const { operationExecution } = await ledger(client)
  expect(operationExecution).toMatchObject({ state: 'unconfirmed', resolvedBy: null })
  expect(sent).toHaveLength(1)
  const place = { workspaceSlug: (await client.listWorkspaces.query())[0]!.slug }
  expect(await client.listTroubles.query(place)).toMatchObject([
    { title: expect.stringMatching(/letter$/), route: '/letters', actionLabel: 'Say what you found' },
  ])
  const resolve = (applied: boolean) =>
    client.resolveWorkspaceOperation.mutate({ workspaceId, executionId: operationExecution!.id, applied })
  await resolve(true)
  expect(await ledger(client)).toMatchObject({
    status: 'Executed',
    operationExecution: { state: 'succeeded', resolvedBy: 'founder' },
  })
  expect(settled).toEqual(['Ærø unconfirmed', 'Ærø succeeded'])
  expect(await client.listTroubles.query(place)).toEqual([])
  await expect(resolve(false)).rejects.toThrow(/no longer waits/)
})

it('leaves to the founder what happened outside but could not be written down here', async () => {
  answer = async () => ({ state: 'succeeded', summary: 'Posted.' })
  const { ledger } = await approveLetter('Nobody')
  expect((await ledger()).operationExecution).toMatchObject({ state: 'unconfirmed' })
  expect(settled).toEqual(['Nobody unconfirmed'])
})

it('writes down what came of it as soon as the disk takes it', async () => {
  answer = async () => ({ state: 'succeeded', summary: 'Posted.' })
  fullWhile = () => sent.length > 0
  const { ledger } = await approveLetter()
  expect((await ledger()).operationExecution).toMatchObject({ state: 'running' })
  await dispatchQueued(server.server.services)
  expect((await ledger()).operationExecution).toMatchObject({ state: 'running' })
  fullWhile = () => false
  await dispatchQueued(server.server.services)
  expect((await ledger()).operationExecution).toMatchObject({ state: 'succeeded', resolvedBy: 'source' })
  expect(sent).toHaveLength(1)
})

it.each([
  [
    'the next start',
    async () => {
      await server.close()
      await open()
    },
  ],
  ['the next look', () => dispatchQueued(server.server.services)],
])('sends what was approved but not handed out yet at %s, once', async (_when, goOn) => {
  answer = async () => ({ state: 'succeeded', summary: 'Posted.' })
  const { ledger } = await approveLetter()
  const { store } = server.server.services
  // As a crash or a full disk right after the approval leaves it.
  store.write(() => store.run(`UPDATE executions SET state = 'queued', attempts = 0`))
  await goOn()
  const client = connect(server.address, token)
  await until(async () => (await ledger(client)).operationExecution?.state === 'succeeded')
  expect(sent).toHaveLength(2)
  expect(new Set(sent).size).toBe(1)
})

it('refuses a proposal that nobody could carry out', async () => {
  const { workspace } = await server.founder('bob@example.com')
  const { services } = server.server
  const place = { workspaceId: workspace.id, missionId: null }
  const proposing = (definition: ActionDefinition<typeof sendLetter.payload>, to: string) => () =>
    services.store.write(touch => propose(services, touch, place, definition, { to }))
  expect(proposing(sendLetter, '')).toThrow('“To” can’t be empty.')
  for (const to of [
    'Ida\u202eerø',
    'Ida \u206710 EUR not 90\u2069',
    'Ida \u2068\u200f10 EUR not 90\u2069',
    'Ida \u{e0061}\u{e0062}',
    'Ida 😀\u{e0141}\u{e0142}',
  ])
    expect(proposing(sendLetter, to), JSON.stringify(to)).toThrow(/turn the order of letters/)
  for (const to of [
    'עידה\u200f 😀',
    'To \u2067"עידה", 12\u2069 and \u2068Ida\u2069',
    'می‌خواهم 👩‍👧 ❤️ 1️⃣ 🏴󠁧󠁢󠁥󠁮󠁧󠁿 葛󠄀',
    '« Déjà 12\u202f000\u00a0€ »',
  ])
    expect(proposing(sendLetter, to), to).not.toThrow()
  const unknown = { ...sendLetter, type: 'send_parcel', name: 'a parcel' }
  expect(proposing(unknown, 'Ærø')).toThrow('This server cannot carry out a parcel yet')
})
