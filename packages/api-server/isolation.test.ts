// Generated from the router and the list of host tools, so each is covered from the day it exists: with the ids of
// another account, or of another workspace of the same account, it neither reads nor changes what is theirs.
import { setImmediate as tick } from 'node:timers/promises'
import type { TRPCError } from '@trpc/server'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { ZodError, type ZodType } from 'zod'
import { accountFor } from './auth/sessions.ts'
import { callHostTool } from './host-tools/call-host-tool.ts'
import { ROOMS } from './rooms.ts'
import { appRouter } from './router.ts'
import { connectSampleDevice } from './sample/sample-agent.ts'
import { type Choose, exampleInput, recordsIn, unnamedIds } from './testing/example-input.ts'
import { type Caller, caller, type Filled, fillWorkspace } from './testing/fill-workspace.ts'
import { choicesOf as ownChoices, valuesIn } from './testing/own-input.ts'
import { startTestServer, type TestServer } from './testing/test-server.ts'

const procedures = Object.entries(
  appRouter._def.procedures as unknown as Record<string, { _def: { inputs: ZodType[] } }>,
)
// It takes away the very workspace that the others are tried from.
procedures.sort(([a], [b]) => Number(a === 'deleteWorkspace') - Number(b === 'deleteWorkspace'))
const SECRET = 'SECRET-OF-THE-VICTIM'
const ATTACKER = 'attacker@example.com'

let server: TestServer
let victims: Filled
let attackers: Filled
let otherOfAttacker: Filled

const fill = async (email: string, marker: string) => {
  const { services } = server.server
  const founder = caller(services, email)
  await connectSampleDevice(founder, null)
  return fillWorkspace(services, founder, marker)
}

beforeAll(async () => {
  server = await startTestServer({ runnerGraceMs: 60_000 })
  victims = await fill('victim@example.com', SECRET)
  attackers = await fill(ATTACKER, 'own words')
  otherOfAttacker = await fill(ATTACKER, 'OTHER-WORKSPACE')
})
afterAll(() => server.close())

const choicesOf = (inputs: ZodType[], target: Filled, home?: Filled) =>
  ownChoices(server.server.services.store, inputs, target, home)

/** All rows that belong to a workspace or its owner. */
function everythingOf({ workspaceId }: Filled): string {
  const { store } = server.server.services
  const tables = store.all<{ name: string }>(
    `SELECT m.name FROM sqlite_master m JOIN pragma_table_info(m.name) c
     WHERE m.type = 'table' AND c.name = 'workspace_id' AND m.name <> 'changes' ORDER BY m.name`,
  )
  // What the fixture leaves out, nobody would miss here: `fillWorkspace` makes a row of every kind.
  expect(
    tables.filter(
      ({ name }) => !store.get(`SELECT 1 FROM ${name} WHERE workspace_id = ?`, victims.workspaceId),
    ),
  ).toEqual([])
  return JSON.stringify([
    store.all('SELECT * FROM workspaces WHERE id = ?', workspaceId),
    store.all(
      'SELECT a.* FROM accounts a JOIN workspaces w ON w.owner_id = a.id WHERE w.id = ?',
      workspaceId,
    ),
    ...tables.map(({ name }) => store.all(`SELECT * FROM ${name} WHERE workspace_id = ?`, workspaceId)),
  ])
}

/** Something that every stream tells its listener, after something of the victim's that none may tell. */
function mark() {
  const { store, runners } = server.server.services
  store.write(touch => {
    touch({ workspaceId: victims.workspaceId, entity: 'notification', id: SECRET })
    touch({ workspaceId: attackers.workspaceId, entity: 'notification', id: 'marker' })
  })
  const attacker = accountFor(store, ATTACKER).id
  runners.claimed(attacker, 'text', 'marker')
  runners.cancel(attacker, ['marker'])
}

async function listen(stream: AsyncIterable<unknown>): Promise<unknown[]> {
  const heard: unknown[] = []
  const items = stream[Symbol.asyncIterator]()
  while (!/marker|"changed"/.test(JSON.stringify(heard))) {
    const next = items.next()
    // A refusal may come before anyone waits for it.
    next.catch(() => {})
    await tick()
    mark()
    const { value, done } = await next
    if (done) break
    heard.push(value)
  }
  return heard
}

type Outcome = { answer?: unknown; error?: TRPCError }

async function attempt(as: (signal: AbortSignal) => Caller, name: string, input: unknown): Promise<Outcome> {
  const ending = new AbortController()
  try {
    const call = as(ending.signal)[name as keyof Caller] as unknown as (input: unknown) => Promise<unknown>
    const answer = await call(input)
    const isStream = answer && typeof answer === 'object' && Symbol.asyncIterator in answer
    return { answer: isStream ? await listen(answer as AsyncIterable<unknown>) : answer }
  } catch (error) {
    return { error: error as TRPCError }
  } finally {
    ending.abort()
  }
}

describe.each(procedures)('%s', (name, { _def: { inputs } }) => {
  const attacker = (signal: AbortSignal) => caller(server.server.services, ATTACKER, signal)

  it('says whose the ids are that it takes', () => {
    // Give them as `idOf(table)`, or as `madeId` when the caller makes them up.
    expect(unnamedIds(inputs)).toEqual([])
  })

  async function triesEvery(choices: Choose[], target: Filled, secret: RegExp) {
    for (const choose of choices) {
      const input = exampleInput(inputs, choose)
      const before = everythingOf(target)
      const { answer, error } = await attempt(attacker, name, input)
      // An input that fails its own schema would prove nothing.
      expect(error?.cause).not.toBeInstanceOf(ZodError)
      expect(error?.code).not.toBe('INTERNAL_SERVER_ERROR')
      expect(JSON.stringify(answer) ?? '').not.toMatch(secret)
      expect(everythingOf(target)).toBe(before)
    }
  }

  it('keeps another account’s records', () =>
    // Even a signal without content tells that something happened there.
    triesEvery(choicesOf(inputs, victims), victims, new RegExp(`${SECRET}|"changed"`)))

  it('keeps them too when called for one’s own workspace', () =>
    triesEvery(choicesOf(inputs, victims, attackers), victims, new RegExp(SECRET)))

  // Procedures without a workspace in their input may rightly reach any workspace of the account.
  if (recordsIn(inputs).some(place => place.startsWith('workspaces.')))
    it('keeps to the workspace that it is called for', () =>
      triesEvery(choicesOf(inputs, otherOfAttacker, attackers), otherOfAttacker, /OTHER-WORKSPACE/))

  it('is closed to visitors', async () => {
    const visitor = (signal: AbortSignal) => caller(server.server.services, null, signal)
    const [choose] = choicesOf(inputs, victims)
    const { error } = await attempt(visitor, name, exampleInput(inputs, choose!))
    expect(error?.code).toBe('UNAUTHORIZED')
  })
})

describe('an agent of one’s own', () => {
  const AGENT = 'agent@example.com'
  let own: Filled
  const runIn = (kind: string) =>
    server.server.services.store.get<{ id: string }>(
      `SELECT r.id FROM runs r JOIN conversations c ON c.id = r.conversation_id
       WHERE c.workspace_id = ? AND c.kind = ? AND r.finished_at IS NULL`,
      own.workspaceId,
      kind,
    )!.id

  beforeAll(async () => {
    own = await fill(AGENT, 'mine')
    const founder = caller(server.server.services, AGENT)
    const { workspaceSlug } = own
    const talk = { title: 'Prices', openingMessage: 'Shall we raise them?', requestId: 'talk' }
    await founder.startWorkspaceDiscussion({ workspaceSlug, ...talk })
    const queue = await founder.listDecisionQueue({ workspaceSlug })
    for (const row of queue)
      if (row.kind === 'action')
        await founder.decideAction({
          actionId: row.id,
          decision: 'approve',
          expectedActionHash: row.actionHash,
        })
  })

  const tools = new Map(ROOMS.toReversed().flatMap(room => room.tools.map(tool => [tool, room.kind])))
  it.each([...tools].map(([tool, kind]) => [tool.name, tool, kind] as const))(
    'reaches nobody else’s records by %s',
    async (name, tool, kind) => {
      expect(unnamedIds([tool.input])).toEqual([])
      const { services } = server.server
      for (const [turn, choose] of choicesOf([tool.input], victims).entries()) {
        const input = exampleInput([tool.input], choose)
        expect(tool.input.safeParse(input).error).toBeUndefined()
        const before = everythingOf(victims)
        const call = { callId: `${name} ${turn}`, name, input }
        const answer = await callHostTool(
          services,
          accountFor(services.store, AGENT).id,
          runIn(kind),
          call,
        ).catch((error: TRPCError) => {
          expect(error).toHaveProperty('code')
          return error.message
        })
        expect(JSON.stringify(answer)).not.toContain(SECRET)
        expect(everythingOf(victims)).toBe(before)
      }
    },
  )

  it.each([
    ['messages', { kind: 'message', content: 'x' }],
    ['prompts', { kind: 'prompt', asks: 'question', toolName: 'x', input: {} }],
    ['conversation_events', { kind: 'event', type: 'agent_note', title: 'x' }],
  ])('rewrites none of their %s', async (table, entry) => {
    const founder = caller(server.server.services, AGENT)
    for (const id of valuesIn(server.server.services.store, `${table}.id`, victims)) {
      const before = everythingOf(victims)
      await founder.reportRunnerTurn({
        executionId: runIn('initiative'),
        entries: [{ ...entry, id } as never],
      })
      expect(everythingOf(victims)).toBe(before)
    }
  })
})

it('reaches what it should not reach when asked by its owner', async () => {
  const owner = caller(server.server.services, 'victim@example.com')
  const { answer } = await attempt(() => owner, 'getMission', { sessionId: victims.missionId })
  expect(JSON.stringify(answer)).toContain(SECRET)
})
