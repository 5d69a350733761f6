// Generated from the router, so that a new procedure is covered from the day it exists: an answer that got lost makes
// nobody's record, message or proposal twice.
import { emptySalesLead } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type ZodType, z } from 'zod'
import { appRouter } from './router.ts'
import { connectSampleDevice } from './sample/sample-agent.ts'
import { exampleInput, shortestInput } from './testing/example-input.ts'
import { type Caller, caller, type Filled, fillWorkspace } from './testing/fill-workspace.ts'
import { choicesOf } from './testing/own-input.ts'
import { startTestServer, type TestServer } from './testing/test-server.ts'

/** Names of what makes something or speaks. */
const MAKES =
  /^(create|start|propose|promote|send|steer|say|reply|run|save|register|upload|import|publish|generate)/
/** Would only wait for a service outside. What they set can't stand there twice, so they need no request id. */
const NOT_TRIED = new Set([
  'importLinearWork',
  'registerWorkspaceOperation',
  'saveCompanyMcpConnection',
  'savePostgresConnection',
  'saveGmailConnection',
  'saveLinearConnection',
  'saveFalConnection',
  'savePosthogConnection',
  'saveZernioConnection',
  'checkZernioConnection',
  'startSocialConnect',
  'setSocialProfile',
  'refreshSocialAccounts',
  'pauseAd',
  // Of a fixed set of notes, each with its revision.
  'saveCxNotes',
  'saveZernioConnection',
  'startSocialConnect',
  // The same allowance waits once.
  'proposeCreativeAllowance',
])

/** What others need goes last. */
const ENDS = /^(cancel|close|stop|resolve|remove|disable|withdraw|clear|restart|answer)/
const turnOf = (name: string) => (name === 'deleteWorkspace' ? 2 : Number(ENDS.test(name)))
const mutations = Object.entries(
  appRouter._def.procedures as unknown as Record<string, { _def: { inputs: ZodType[]; type: string } }>,
)
  .filter(([name, { _def }]) => _def.type === 'mutation' && !NOT_TRIED.has(name))
  .sort(([a], [b]) => turnOf(a) - turnOf(b))

let server: TestServer
let founder: Caller
let own: Filled
beforeAll(async () => {
  server = await startTestServer({ runnerGraceMs: 60_000 })
  const { services } = server.server
  founder = caller(services, 'founder@example.com')
  await connectSampleDevice(founder, null)
  own = await fillWorkspace(services, founder, 'words')
})
afterAll(() => server.close())

function rowCounts() {
  const { store } = server.server.services
  const tables = store.all<{ name: string }>(
    `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT IN ('changes', 'sqlite_sequence')`,
  )
  return tables.map(({ name }) => ({
    name,
    ...store.get<{ rows: number }>(`SELECT count(*) AS rows FROM ${name}`),
  }))
}

/** Also by the older names. */
const takesRequestId = (inputs: ZodType[]) =>
  /"(requestId|requestKey|discussionRequestId)":/.test(
    JSON.stringify(inputs.map(input => z.toJSONSchema(input, { io: 'input', unrepresentable: 'any' }))),
  )

describe('a request that comes again makes nothing new', () => {
  it.each(mutations)('%s', async (name, { _def: { inputs } }) => {
    const call = founder[name as keyof Caller] as unknown as (input: unknown) => Promise<unknown>
    const choices = choicesOf(server.server.services.store, inputs, own)
    const examples = choices.flatMap(choose => [shortestInput(inputs, choose), exampleInput(inputs, choose)])
    let carriedOut = 0
    for (const [turn, example] of examples.entries()) {
      const id = `${name} ${turn}`
      const input = { ...example, requestId: id, discussionRequestId: id }
      const first = await call(input).then(
        answer => ({ answer: answer ?? null }),
        () => null,
      )
      if (!first) continue
      carriedOut++
      const before = rowCounts()
      const again = await call(input).then(
        answer => ({ answer: answer ?? null }),
        () => null,
      )
      expect(rowCounts()).toEqual(before)
      // Others may refuse, as their records say that it is done.
      if (takesRequestId(inputs)) expect(again).toEqual(first)
    }
    // One that is refused here proves nothing, so at least it has to take a request id.
    if (!carriedOut && MAKES.test(name)) expect(takesRequestId(inputs)).toBe(true)
  })
})

it('takes the same request with other content for a new one', async () => {
  const { slug: workspaceSlug } = await founder.createWorkspace({ name: 'Quays', timezone: 'UTC' })
  const requestId = 'edited since'
  const start = (objective: string) =>
    founder.startMission({ workspaceSlug, objective, discussionRequestId: requestId })
  const first = await start('A quay')
  const second = await start('A longer quay')
  expect(second).not.toEqual(first)
  expect(await start('A quay')).toEqual(first)

  const { sessionId } = second
  const say = (content: string) => founder.steerMission({ sessionId, content, requestId })
  await say('Of wood')
  await say('Of stone')
  await say('Of stone')
  const said = server.server.services.store.all<{ content: string }>(
    'SELECT content FROM messages WHERE conversation_id = ? ORDER BY rowid',
    sessionId,
  )
  expect(said.map(({ content }) => content)).toEqual(['A longer quay', 'Of wood', 'Of stone'])
})

it('changes a new record that an earlier try made, where a founder edited it before trying again', async () => {
  const { slug: workspaceSlug } = await founder.createWorkspace({ name: 'Leads', timezone: 'UTC' })
  const save = (title: string) =>
    founder.saveSalesRecord({
      workspaceSlug,
      requestId: 'a new lead',
      document: { ...emptySalesLead('2026-03-02T12:00:00Z'), title },
    })
  const { id } = await save('Ada')
  expect(await save('Ada Lang')).toMatchObject({ id, document: { title: 'Ada Lang' } })
  expect(await save('Ada')).toMatchObject({ id, document: { title: 'Ada' } })
  const { leads } = await founder.listSalesRecords({ workspaceSlug })
  expect(leads).toHaveLength(1)
})
