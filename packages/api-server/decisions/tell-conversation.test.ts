// Whom a decision sets going again, and who only hears of it with a later turn.
import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
let own: { workspaceSlug: string }
beforeEach(async () => {
  at = await founderAtWork()
  own = { workspaceSlug: at.workspaceSlug }
})
afterEach(() => at.close())

const runOf = async (sessionId: string) => (await at.founder.getMission({ sessionId })).run!
async function proposes(sessionId: string) {
  const change = { slug: 'build-rules', archive: true, reason: 'Outdated' }
  await at.agent.reports(sessionId, calls('propose_rule_change', change))
  return sessionId
}
async function decide(decision: 'approve' | 'revise' | 'reject' = 'approve', reason?: string) {
  const [action] = await at.founder.listDecisionQueue(own)
  if (action?.kind !== 'action') throw new Error('Nothing waits.')
  const { id: actionId, actionHash: expectedActionHash } = action
  await at.founder.decideAction({ actionId, decision, reason, expectedActionHash })
}

const initiative = async () => (await at.founder.startMission({ ...own, objective: 'Sell' })).sessionId
const build = async () => (await at.founder.startBuildSession({ ...own, objective: 'Paint' })).sessionId
const brief = async () => {
  const { automations } = await at.founder.listAutomations(own)
  return automations.find(({ config, status }) => config.kind === 'scheduled' && status === 'Active')!.id
}
async function briefRun() {
  const { runId } = await at.founder.runAutomation({ ...own, id: await brief() })
  return (await at.founder.getAutomationConversation({ ...own, runId })).conversationId
}

it.each<[string, () => Promise<string>, (sessionId: string) => Promise<unknown>]>([
  ['a stopped initiative', initiative, sessionId => at.founder.stopMission({ sessionId })],
  ['a stopped Build', build, sessionId => at.founder.stopMission({ sessionId })],
  [
    'a Build that was marked complete',
    build,
    async sessionId => {
      await at.agent.ends(sessionId)
      await at.founder.updateBuildSession({ sessionId, completed: true })
    },
  ],
  [
    'an automation that is switched off',
    briefRun,
    async sessionId => {
      await at.agent.ends(sessionId)
      await at.founder.setAutomationEnabled({ ...own, id: await brief(), enabled: false })
    },
  ],
])('%s hears of a decision only with its next turn', async (_, begin, end) => {
  const sessionId = await proposes(await begin())
  await end(sessionId)
  const last = await runOf(sessionId)
  await decide()
  beginDueRuns(at.services.store)
  expect(await runOf(sessionId)).toEqual(last)

  await at.founder.steerMission({ sessionId, content: 'Go on' })
  const executionId = (await runOf(sessionId)).id
  const { turn } = await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  expect(turn!.messages.slice(-2)).toMatchObject([
    { content: expect.stringMatching(/^Approved/) },
    { content: 'Go on' },
  ])
})

it('takes up a stopped initiative once the founder asks for changes to its plan', async () => {
  const sessionId = await initiative()
  const saved = await at.agent.reports(sessionId, calls('save_document', { title: 'Plan', content: 'Ads' }))
  const [{ artifactId: plan }] = saved as [{ artifactId: string }]
  await at.agent.reports(
    sessionId,
    calls('propose_plan', { target: 'Sales', closeCondition: 'By May', plan }),
  )
  await at.founder.stopMission({ sessionId })
  await decide('revise', 'No ads')
  expect(await runOf(sessionId)).toMatchObject({ status: 'Queued' })
})

it.each([
  ['once its other run is over', false],
  ['no more after it was switched off meanwhile', true],
])('lets an automation go on from a decision %s', async (_, isOff) => {
  const first = await proposes(await briefRun())
  await at.agent.ends(first)
  const second = await briefRun()
  await decide()
  beginDueRuns(at.services.store)
  expect(await runOf(first)).toMatchObject({ status: 'Completed' })
  const id = await brief()
  if (isOff)
    for (const enabled of [false, true]) await at.founder.setAutomationEnabled({ ...own, id, enabled })
  else await at.agent.ends(second)
  beginDueRuns(at.services.store)
  expect(await runOf(first)).toMatchObject({ status: isOff ? 'Completed' : 'Queued' })
})

it('says which of two alike was approved and which rejected, to the founder and to the agent', async () => {
  const missionId = await initiative()
  const slugs = ['build-rules', 'decision-rules']
  const proposed = (await at.agent.reports(
    missionId,
    ...slugs.map(slug => calls('propose_rule_change', { slug, archive: true, reason: 'Outdated' })),
  )) as { actionId: string }[]
  await at.agent.ends(missionId)
  const queue = (await at.founder.listDecisionQueue(own)).filter(row => row.kind === 'action')
  const decisions = ['approve', 'reject'] as const
  for (const [index, decision] of decisions.entries()) {
    const { id: actionId, actionHash } = queue.find(({ id }) => id === proposed[index]!.actionId)!
    await at.founder.decideAction({ actionId, decision, expectedActionHash: actionHash })
  }
  const { run, events } = await at.founder.getMission({ sessionId: missionId })
  const names = ['Approved: a rule change “Building”', 'Rejected: a rule change “Decisions”']
  expect(events.filter(({ type }) => type === 'approval').map(({ title }) => title)).toEqual(names)
  const { turn } = await at.founder.claimRunnerWork({ executionId: run!.id, deviceId: 'sample' })
  expect(turn!.messages.map(({ content }) => content)).toEqual(
    names.map((name, index) => expect.stringContaining(`${name} (proposal ${proposed[index]!.actionId})`)),
  )
})

it.each([
  ['takes an approval for the reply that was asked for', 'approve', 0],
  ['goes on waiting for a reply after a rejection, from which no agent goes on', 'reject', 1],
] as const)('%s', async (_, how, unreadCount) => {
  const sessionId = await proposes(await initiative())
  await at.agent.reports(sessionId, calls('await_reply', {}))
  await at.agent.ends(sessionId)
  await decide(how)
  expect(await at.founder.listNotifications({ workspaceId: at.workspace.id })).toMatchObject({
    unreadCount,
  })
})

it('lets a discussion go on from how the founder wants its rule instead', async () => {
  const asked = { title: 'Sizes', openingMessage: 'From now on in inches too', requestId: randomUUID() }
  const { sessionId } = await at.founder.startWorkspaceDiscussion({ ...own, ...asked })
  await proposes(sessionId)
  await at.agent.ends(sessionId)
  await decide('reject', 'Inches first')
  expect(await runOf(sessionId)).toMatchObject({ status: 'Queued' })
})

it('tells all later runs of an agent that works by the clock why the founder rejected what it proposed', async () => {
  const first = await proposes(await briefRun())
  await at.agent.ends(first)
  const [action] = (await at.founder.listDecisionQueue(own)).filter(row => row.kind === 'action')
  const { id: actionId, actionHash } = action!
  const reason = 'We still need it'
  await at.founder.decideAction({ actionId, decision: 'reject', reason, expectedActionHash: actionHash })
  // By its date: what was meant for that week is over by the next.
  const line = new RegExp(`^- .+ \\d\\d:\\d\\d: Rejected: .+\\(proposal ${actionId}\\). ${reason}$`, 'm')
  const told = []
  for (const _ of ['next', 'after that']) {
    const run = await briefRun()
    const executionId = (await runOf(run)).id
    const { turn } = await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    told.push(line.test(turn!.situation))
    await at.agent.ends(run)
  }
  expect(told).toEqual([true, true])
})
