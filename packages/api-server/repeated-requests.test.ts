// Generated from the router, so that a new procedure is covered from the day it exists: an answer that got lost makes
// nobody's record, message or proposal twice.
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type ZodType, z } from 'zod'
import { appRouter } from './router.ts'
import { connectSampleDevice } from './sample/sample-agent.ts'
import { exampleInput, shortestInput } from './testing/example-input.ts'
import { type Caller, caller, type Filled, fillWorkspace } from './testing/fill-workspace.ts'
import { choicesOf } from './testing/own-input.ts'
import { startTestServer, type TestServer } from './testing/test-server.ts'

/**
 * A filled workspace refuses these, since they need an outside service or a rare state. They take no request id
 * because they only set something, or because what they act on tells that it was done already. One that makes
 * something or speaks belongs here never: give it a `requestId` and let `once` carry it out.
 */
const NOT_TRIED = new Set([
  'finishWorkspaceSetup',
  'updateWorkspaceDiscussion',
  'switchSessionDevice',
  'markInitiativeReleased',
  'refreshInsights',
  'pinInsight',
  'pauseAd',
  'setAdCeiling',
  'retrySocialPost',
  'settleSocialPost',
  'cancelSocialPost',
  'moveSalesLead',
  'sendSalesDraftEmail',
  'settleSalesDraft',
  'syncSalesReplies',
  'configureCxConnection',
  'syncCxConnection',
  'registerWorkspaceOperation',
  'prepareWorkspaceOperation',
  'saveCompanyMcpConnection',
  'savePostgresConnection',
  'saveGmailConnection',
  'checkGmailConnection',
  'removeGmailConnection',
  'saveLinearConnection',
  'checkLinearConnection',
  'removeLinearConnection',
  // It knows the issues that it copied before.
  'importLinearWork',
  'decideConversationGoal',
  'saveCxNotes',
  'withdrawMissionMessage',
  'resolveMission',
  'answerRunPrompt',
  'callRunnerTool',
  'deliverRunnerDesign',
])

/** What others need goes last. */
const ENDS = /^(cancel|close|stop|resolve|remove|disable|withdraw|clear|restart|answer)/
const turnOf = (name: string) => (name === 'deleteWorkspace' ? 2 : Number(ENDS.test(name)))
const mutations = Object.entries(
  appRouter._def.procedures as unknown as Record<string, { _def: { inputs: ZodType[]; type: string } }>,
)
  .filter(([, { _def }]) => _def.type === 'mutation')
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
    if (!takesRequestId(inputs) && !NOT_TRIED.has(name)) expect(carriedOut).toBeGreaterThan(0)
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
