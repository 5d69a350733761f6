// Generated from the router, so a procedure is covered from the day it exists: with the ids of another account,
// or of another workspace of the same account, it neither reads nor changes what is theirs.
import type { TRPCError } from '@trpc/server'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { ZodError, type ZodType } from 'zod'
import { appRouter } from './router.ts'
import { connectSampleDevice } from './sample/sample-agent.ts'
import { exampleInput } from './testing/example-input.ts'
import { type Caller, caller, type Filled, fillWorkspace } from './testing/fill-workspace.ts'
import { startTestServer, type TestServer } from './testing/test-server.ts'

const procedures = Object.entries(
  appRouter._def.procedures as unknown as Record<string, { _def: { inputs: ZodType[] } }>,
)
// It takes away the very workspace that the others are tried from.
procedures.sort(([a], [b]) => Number(a === 'deleteWorkspace') - Number(b === 'deleteWorkspace'))
const SECRET = 'SECRET-OF-THE-VICTIM'

let server: TestServer
let victims: Filled
let attackers: Filled
let otherOfAttacker: Filled

beforeAll(async () => {
  server = await startTestServer({ runnerGraceMs: 60_000 })
  const { services } = server.server
  const fill = async (email: string, marker: string) => {
    const founder = caller(services, email)
    await connectSampleDevice(founder, null)
    return fillWorkspace(services, founder, marker)
  }
  victims = await fill('victim@example.com', SECRET)
  attackers = await fill('attacker@example.com', 'own words')
  otherOfAttacker = await fill('attacker@example.com', 'OTHER-WORKSPACE')
})
afterAll(() => server.close())

/** Every name under which a procedure takes an id, filled with ids of one workspace. */
function idsOf(filled: Filled, home: Filled = filled): Record<string, unknown>[] {
  const { artifactId, versionId, contentHash, jobId } = filled.design
  const common = {
    workspaceSlug: home.workspaceSlug,
    slug: home.workspaceSlug,
    workspaceId: home.workspaceId,
    workspaceIds: [home.workspaceId],
    conversationId: filled.missionId,
    missionId: filled.missionId,
    taskId: filled.taskId,
    recordId: filled.taskId,
    parentId: filled.taskId,
    expectedRevision: 1,
    messageId: filled.queuedId,
    mediaIds: [filled.mediaId],
    storageKey: filled.storageKey,
    actionId: filled.action.id,
    expectedActionHash: filled.action.actionHash,
    jobId,
    versionId,
    contentHash,
    timezone: 'UTC',
    command: '/help',
    model: 'claude-opus-5-5',
    reason: 'text',
  }
  return [
    { ...common, id: filled.promptId, sessionId: filled.missionId, executionId: filled.runId, artifactId },
    {
      ...common,
      id: filled.notificationId,
      sessionId: filled.buildId,
      executionId: jobId,
      artifactId: filled.artifactId,
    },
    {
      ...common,
      id: filled.taskId,
      sessionId: filled.intakeId,
      executionId: filled.runId,
      artifactId,
    },
  ]
}

/** All rows that belong to a workspace or its owner. */
function everythingOf({ workspaceId }: Filled): string {
  const { store } = server.server.services
  const tables = store.all<{ name: string }>(
    `SELECT m.name FROM sqlite_master m JOIN pragma_table_info(m.name) c
     WHERE m.type = 'table' AND c.name = 'workspace_id' ORDER BY m.name`,
  )
  expect(tables.length).toBeGreaterThan(15)
  return JSON.stringify([
    store.all('SELECT * FROM workspaces WHERE id = ?', workspaceId),
    store.all(
      'SELECT a.* FROM accounts a JOIN workspaces w ON w.owner_id = a.id WHERE w.id = ?',
      workspaceId,
    ),
    ...tables.map(({ name }) => store.all(`SELECT * FROM ${name} WHERE workspace_id = ?`, workspaceId)),
  ])
}

type Outcome = { answer?: unknown; error?: TRPCError }

/** Calls the procedure; of a stream, whatever comes within a moment counts as the answer. */
async function attempt(as: (signal: AbortSignal) => Caller, name: string, input: unknown): Promise<Outcome> {
  const ending = new AbortController()
  try {
    const call = as(ending.signal)[name as keyof Caller] as unknown as (input: unknown) => Promise<unknown>
    const answer = await call(input)
    if (!answer || typeof answer !== 'object' || !(Symbol.asyncIterator in answer)) return { answer }
    const heard: unknown[] = []
    setTimeout(() => ending.abort(), 40)
    for await (const item of answer as AsyncIterable<unknown>) heard.push(item)
    return { answer: heard }
  } catch (error) {
    if (ending.signal.aborted) return {}
    return { error: error as TRPCError }
  }
}

describe.each(procedures)('%s', (name, { _def }) => {
  const attacker = (signal: AbortSignal) => caller(server.server.services, 'attacker@example.com', signal)

  async function triesEvery(variants: Record<string, unknown>[], target: Filled, secret: string) {
    for (const known of variants) {
      const before = everythingOf(target)
      const { answer, error } = await attempt(attacker, name, exampleInput(_def.inputs, known))
      // An input that fails its own schema would prove nothing.
      expect(error?.cause).not.toBeInstanceOf(ZodError)
      expect(error?.code).not.toBe('INTERNAL_SERVER_ERROR')
      expect(JSON.stringify(answer) ?? '').not.toContain(secret)
      expect(everythingOf(target)).toBe(before)
    }
  }

  it('keeps another account’s records', () => triesEvery(idsOf(victims), victims, SECRET))

  it('keeps them too when called for one’s own workspace', () =>
    triesEvery(idsOf(victims, attackers), victims, SECRET))

  // Procedures without a workspace in their input may rightly reach any workspace of the account.
  const scoped = JSON.stringify(Object.keys(exampleInput(_def.inputs, {}))).includes('workspace')
  if (scoped)
    it('keeps to the workspace that it is called for', () =>
      triesEvery(idsOf(otherOfAttacker, attackers), otherOfAttacker, 'OTHER-WORKSPACE'))

  it('is closed to visitors', async () => {
    const visitor = (signal: AbortSignal) => caller(server.server.services, null, signal)
    const { error } = await attempt(visitor, name, exampleInput(_def.inputs, idsOf(victims)[0]!))
    expect(error?.code).toBe('UNAUTHORIZED')
  })
})

describe('a turn of one’s own that names another account’s records', () => {
  const rows: [string, () => Record<string, unknown>][] = [
    ['message', () => ({ kind: 'message', id: victims.queuedId, content: 'x' })],
    ['prompt', () => ({ kind: 'prompt', id: victims.promptId, asks: 'question', toolName: 'x', input: {} })],
  ]
  it.each(rows)('%s', async (_name, entry) => {
    const founder = caller(server.server.services, 'reporter@example.com')
    await connectSampleDevice(founder, null)
    const mine = await fillWorkspace(server.server.services, founder, 'mine')
    const before = everythingOf(victims)
    await founder
      .reportRunnerTurn({ executionId: mine.runId, entries: [entry() as never] })
      .catch((error: TRPCError) => expect(error.code).toBe('NOT_FOUND'))
    expect(everythingOf(victims)).toBe(before)
  })

  const calls: [string, () => Record<string, unknown>][] = [
    ['save_document', () => ({ artifactId: victims.artifactId, title: 'x', content: 'x' })],
    ['save_task', () => ({ taskId: victims.taskId, fields: { title: 'x' } })],
    ['request_design', () => ({ previousJobId: victims.design.jobId, title: 'x', prompt: 'x' })],
  ]
  it.each(calls)('%s', async (name, input) => {
    const founder = caller(server.server.services, 'reporter@example.com')
    await connectSampleDevice(founder, null)
    const { runId } = await fillWorkspace(server.server.services, founder, 'mine')
    const before = everythingOf(victims)
    const call = founder.callRunnerTool({ executionId: runId, callId: name, name, input: input() })
    await expect(call).rejects.toMatchObject({ code: 'NOT_FOUND' })
    expect(everythingOf(victims)).toBe(before)
  })
})

it('reaches what it should not reach when asked by its owner', async () => {
  const owner = caller(server.server.services, 'victim@example.com')
  const { answer } = await attempt(() => owner, 'getMission', { sessionId: victims.missionId })
  expect(JSON.stringify(answer)).toContain(SECRET)
})
