import { builtInOf } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import { companySituation } from '../automations/situation/company-situation.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { readPages } from '../testing/read-pages.ts'
import { receiveCase } from './receive-case.ts'

let at: FounderAtWork
let own: { workspaceSlug: string }
beforeAll(async () => {
  at = await founderAtWork()
  own = { workspaceSlug: at.workspaceSlug }
})
afterAll(() => at.close())

const report = (title: string, ...authors: ('customer' | 'support')[]) => reportTo(at, title, ...authors)

const reportTo = (
  { services: { store }, workspace }: FounderAtWork,
  title: string,
  ...authors: ('customer' | 'support')[]
) =>
  store.write(touch =>
    receiveCase(store, touch, workspace.id, {
      title,
      customerRef: 'Åsa',
      topic: 'Payments',
      messages: authors.map((author, day) => ({
        author,
        content: `${title}, said ${author}`,
        at: `2026-03-0${day + 1}T00:00:00Z`,
      })),
    }),
  )

it('lets the support agent look into a new case, whose decisions name it', async () => {
  const caseId = report('Paid twice', 'customer')
  await at.founder.changeWorkingDirectories({ ...own, change: 'add', folder: '/code/harbour' })
  beginDueRuns(at.services.store)
  const { investigation } = await at.founder.getCase({ caseId })
  expect(investigation?.status).toBe('queued')
  const runId = investigation!.href!.split('/').at(-1)!
  const talk = await at.founder.getAutomationConversation({ ...own, runId })
  expect(talk.caseId).toBe(caseId)
  const { changes } = at.services.store
  /** Its screens show how far the agent is. */
  const tellsCase = async <Answer>(step: () => Promise<Answer>) => {
    const before = changes.latest(at.workspace.id)
    const answer = await step()
    expect(changes.after(at.workspace.id, before)).toContainEqual(
      expect.objectContaining({ entity: 'case', id: caseId }),
    )
    return answer
  }
  const { turn } = await tellsCase(() =>
    at.founder.claimRunnerWork({ executionId: runId, deviceId: 'sample' }),
  )
  expect(turn?.situation).toContain('Paid twice, said customer')
  // It is asked to check the case against the code.
  expect(turn?.workingDirectory).toBe('/code/harbour')
  const [found] = (await at.founder
    .callRunnerTool({
      executionId: runId,
      callId: 'read',
      name: 'read_cases',
      // As the founder's own search: by who wrote, and by what they said.
      input: { search: 'PAID TWICE, said' },
    })
    .then(({ answer }) => answer)) as { caseId: string }[]
  expect(found).toMatchObject({ caseId, customer: 'Åsa' })
  const activity = async () => (await at.founder.getCase({ caseId })).investigation?.activity
  expect(await activity()).toBe('Reading the case')
  const step = { kind: 'event', id: 'step', type: 'tool_call', title: 'Grep refund' } as const
  await tellsCase(() => at.founder.reportRunnerTurn({ executionId: runId, entries: [step] }))
  expect(await activity()).toBe('Grep refund')
  await tellsCase(() => at.founder.answerRunnerWork({ executionId: runId, outcome: { kind: 'completed' } }))
})

it('keeps the case from which an initiative starts', async () => {
  const caseId = report('Refund is late', 'customer', 'support')
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Refunds in a day', caseId })
  expect((await at.founder.getMission({ sessionId })).links).toMatchObject([
    { kind: 'support_case', ref: caseId, title: 'Refund is late' },
  ])
  const initiative = async () => (await at.founder.getCase({ caseId })).missionId
  expect(await initiative()).toBe(sessionId)
  await at.agent.reports(sessionId, calls('read_cases', { caseId }))
  // Another one can begin in the place of one that was abandoned.
  await at.founder.closeMission({ sessionId })
  expect(await initiative()).toBeNull()
})

it('lists what waits for an answer, and finds words in what was said', async () => {
  const titles = async (input: Partial<Parameters<typeof at.founder.listCases>[0]>) =>
    (await at.founder.listCases({ ...own, filter: 'open', ...input })).items.map(one => one.title)
  expect(await titles({ filter: 'needs_me' })).toEqual(['Paid twice'])
  expect(await titles({ search: 'late, SAID' })).toEqual(['Refund is late'])
  expect(await titles({ search: 'åsa' })).toHaveLength(2)
  expect(await titles({ topic: 'Other' })).toEqual([])
  const first = await at.founder.listCases({ ...own, filter: 'open', limit: 1 })
  expect(first).toMatchObject({ total: 2, topics: ['Payments'], nextCursor: '1' })
  expect(await titles({ limit: 1, cursor: first.nextCursor })).not.toEqual(first.items.map(one => one.title))
})

it('tells agents by the founder’s clock when a customer wrote', async () => {
  const { services, founder, workspace, close } = await founderAtWork()
  onTestFinished(close)
  const { store } = services
  await founder.updateAccountTimezone({ timezone: 'America/Los_Angeles' })
  const content = 'Can somebody come tomorrow?'
  const messages = [{ author: 'customer', content, at: '2026-03-04T01:30:00Z' }]
  const letter = { title: 'A leak', customerRef: 'Åsa', topic: '', messages }
  const caseId = store.write(touch => receiveCase(store, touch, workspace.id, letter))
  beginDueRuns(store)
  const executionId = (await founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
  const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  const read = { callId: 'read', name: 'read_cases', input: { caseId } }
  const { answer } = await founder.callRunnerTool({ executionId, ...read })
  const told = JSON.stringify({ author: 'customer', at: '2026-03-03T17:30:00-08:00', content })
  expect(turn!.situation).toContain(told)
  expect(JSON.stringify(answer)).toContain(told)
})

it('tells agents first of the cases in which somebody wrote last', async () => {
  const other = await founderAtWork()
  onTestFinished(() => other.close())
  reportTo(other, 'Reported long ago', 'customer', 'support', 'customer')
  reportTo(other, 'Reported since', 'customer')
  const { workspaceSlug } = other
  const { sessionId } = await other.founder.startMission({ workspaceSlug, objective: 'Who wrote today?' })
  expect(await other.agent.reports(sessionId, calls('read_cases', {}))).toMatchObject([
    [
      { title: 'Reported long ago', lastWordAt: '2026-03-03T00:00:00Z' },
      { title: 'Reported since', lastWordAt: '2026-03-01T00:00:00Z' },
    ],
  ])
})

it('gives agents of an endless conversation the latest that they can read', async () => {
  const messages = Array.from({ length: 60 }, (_, minute) => ({
    author: 'customer',
    content: `${minute % 2 ? 'x' : ''}${minute} ${'😀 '.repeat(30_000)}`,
    at: new Date(Date.UTC(2026, 2, 5, 8, minute)).toISOString(),
  }))
  const reported = { title: 'Shouts', customerRef: 'Ida', topic: 'Payments', messages }
  const { store } = at.services
  const caseId = store.write(touch => receiveCase(store, touch, at.workspace.id, reported))
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Listen' })
  const { whole } = await readPages(at.agent, sessionId, 'read_cases', { caseId })
  expect(whole.length).toBeLessThan(120_000)
  const { messages: kept, earlierLeftOut } = JSON.parse(whole)
  expect(kept.at(-1)?.at).toBe(messages.at(-1)?.at)
  expect(kept.length + earlierLeftOut).toBe(60)
  expect(whole).not.toContain('\\ud83d')
})

it('goes back to no closed case when the founder decides on what the support agent proposed there', async () => {
  const other = await founderAtWork()
  onTestFinished(() => other.close())
  const { founder, workspaceSlug } = other
  const [closed, open] = ['Berths', 'Prices'].map(title => reportTo(other, title, 'customer'))
  const investigation = async (caseId: string) => (await founder.getCase({ caseId })).investigation
  const take = async (caseId: string) => {
    beginDueRuns(other.services.store)
    const executionId = (await investigation(caseId))!.href!.split('/').at(-1)!
    await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    return {
      executionId,
      end: () => founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } }),
    }
  }
  const approve = async () => {
    const [row] = await founder.listDecisionQueue({ workspaceSlug })
    if (row?.kind !== 'action') throw new Error('Nothing waits.')
    await founder.decideAction({ actionId: row.id, decision: 'approve', expectedActionHash: row.actionHash })
  }
  const look = await take(closed!)
  for (const slug of ['planning-rules', 'build-rules']) {
    const input = { slug, archive: true, reason: 'It was too long.' }
    await founder.callRunnerTool({ ...look, callId: slug, name: 'propose_rule_change', input })
  }
  await look.end()
  const next = await take(open!)
  await approve()
  await founder.resolveCase({ workspaceSlug, caseId: closed! })
  await next.end()
  await approve()
  beginDueRuns(other.services.store)
  expect(await investigation(closed!)).toMatchObject({ status: 'finished' })
})

it('tells each look at a case what became of what an earlier one proposed, whichever heard of it', async () => {
  const other = await founderAtWork()
  onTestFinished(() => other.close())
  const { founder, workspaceSlug } = other
  const [caseId, another] = ['Paid twice', 'Prices'].map(title => reportTo(other, title, 'customer'))
  const look = async (id = caseId!, propose = false) => {
    beginDueRuns(other.services.store)
    const { href } = (await founder.getCase({ caseId: id })).investigation!
    const executionId = href!.split('/').at(-1)!
    const { turn } = await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    const input = { slug: 'build-rules', archive: true, reason: 'It was too long.' }
    if (propose)
      await founder.callRunnerTool({ executionId, callId: 'ask', name: 'propose_rule_change', input })
    await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
    return turn!.situation
  }
  await look(caseId, true)
  await look(another)
  await founder.investigateCase({ workspaceSlug, caseId: caseId! })
  await look()
  const [row] = await founder.listDecisionQueue({ workspaceSlug })
  if (row?.kind !== 'action') throw new Error('Nothing waits.')
  await founder.decideAction({ actionId: row.id, decision: 'approve', expectedActionHash: row.actionHash })
  // The first one goes on, and hears of it.
  await look()
  await founder.investigateCase({ workspaceSlug, caseId: another! })
  await look(another)
  await founder.investigateCase({ workspaceSlug, caseId: caseId! })
  expect(await look()).toMatch(/what your earlier runs proposed\n- .*: Approved: /)
})

it('counts for the brief, besides the findings that it names, also a case that support is at', async () => {
  const other = await founderAtWork()
  onTestFinished(() => other.close())
  const { founder, services, workspace } = other
  const begin = async (title: string) => {
    const caseId = reportTo(other, title, 'customer')
    beginDueRuns(services.store)
    const executionId = (await founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
    await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    return executionId
  }
  for (let count = 0; count < 21; count++)
    await founder.answerRunnerWork({
      executionId: await begin(`Berth ${count}`),
      outcome: { kind: 'completed' },
    })
  const atWork = await begin('Prices')
  const told = (id: string) =>
    companySituation(services.store, { id, workspace_id: workspace.id } as ConversationRow)!.text
  expect(told('brief').match(/a customer’s case/g)).toHaveLength(20)
  expect(told('brief')).toContain('[2 cases of customers](/operations) that wait, with no finding told here')
  // Whoever is at it is told of it otherwise.
  const { conversation_id: support } = services.store.get<{ conversation_id: string }>(
    'SELECT conversation_id FROM runs WHERE id = ?',
    atWork,
  )!
  expect(told(support)).toContain('[1 case of customers](/operations) that wait, with no finding told here')
})

it('does not wait for a support agent that was switched off', async () => {
  const { automations } = await at.founder.listAutomations(own)
  const { id } = automations.find(({ config }) => builtInOf(config) === 'support')!
  const caseId = report('Wrong berth', 'customer')
  const investigation = async () => (await at.founder.getCase({ caseId })).investigation
  expect(await investigation()).toEqual({ status: 'queued' })
  await at.founder.setAutomationEnabled({ ...own, id, enabled: false })
  expect(await investigation()).toBeNull()
  const brief = { id: 'brief', workspace_id: at.workspace.id } as ConversationRow
  expect(companySituation(at.services.store, brief)!.text).toContain('that wait, with no finding told here')
  await at.founder.investigateCase({ ...own, caseId })
  expect(await investigation()).toMatchObject({ status: 'queued', href: expect.any(String) })
})

it('names a case without a subject by its first sentence, wherever it is pointed to', async () => {
  const other = await founderAtWork()
  onTestFinished(() => other.close())
  const { founder, workspaceSlug } = other
  const { store } = other.services
  const messages = [{ author: 'customer', content: 'Hi, the map is blank. Why?', at: '2026-03-01T00:00:00Z' }]
  const reported = { title: '', customerRef: 'Åsa', topic: '', messages }
  const caseId = store.write(touch => receiveCase(store, touch, other.workspace.id, reported))
  beginDueRuns(store)
  const executionId = (await founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
  await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  const input = {
    summary: 'No tiles.',
    nextStep: 'Draw them.',
    disposition: 'needs_work',
    verification: { status: 'verified' },
    productWork: { title: 'Map', description: 'Blank.', acceptanceCriteria: 'Tiles.' },
  }
  await founder.callRunnerTool({ executionId, callId: 'report', name: 'report_case', input })
  await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  const title = 'The map is blank.'
  expect(await founder.listWorkItems({ workspaceSlug })).toMatchObject([
    { document: { evidence: [{ label: title }] } },
  ])
  expect(await founder.listAutomations({ workspaceSlug })).toMatchObject({
    supportReviews: [{ title }],
    latestReport: { runId: executionId },
  })
  // Whoever writes the brief knows of it, too.
  const { text } = companySituation(store, { workspace_id: other.workspace.id } as ConversationRow)!
  expect(text).toContain(`[${title}](/operations/cases/${caseId})`)
  const news = async () => (await founder.listNotifications({ workspaceId: other.workspace.id })).items[0]
  expect(await news()).toMatchObject({ route: `/operations?case=${caseId}`, readAt: null })
  // Who answers the agent in the room of its run has read it.
  await founder.replyToAutomation({ workspaceSlug, runId: executionId, message: 'Which map?' })
  expect(await news()).toMatchObject({ readAt: expect.any(String) })
  // Its words may say “tomorrow”.
  expect(text).toMatch(/a customer’s case, \w{3},? \d+ \w+/)
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'Maps', caseId })
  const linked = async () => (await founder.getMission({ sessionId })).artifacts
  expect(await linked()).toEqual([{ id: caseId, title }])
  store.write(() => store.run(`UPDATE links SET title = '' WHERE ref = ?`, caseId))
  expect(await linked()).toEqual([{ id: caseId, title }])
})

it('tells whoever goes on with a case what support found out, and support who does', async () => {
  const other = await founderAtWork()
  onTestFinished(() => other.close())
  const { founder, agent, workspaceSlug } = other
  const { store } = other.services
  const caseId = reportTo(other, 'Cracked bar', 'customer')
  beginDueRuns(store)
  const executionId = (await founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
  await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  const summary = 'The bars of batch 7 crack at the weld.'
  const reply = 'A new bar is on its way.'
  const input = {
    summary,
    nextStep: 'Recall batch 7.',
    disposition: 'needs_reply',
    verification: { status: 'verified' },
    reply,
  }
  await founder.callRunnerTool({ executionId, callId: 'report', name: 'report_case', input })
  await founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  const { sessionId } = await founder.startMission({ workspaceSlug, objective: 'No cracked bars', caseId })
  expect(await agent.reports(sessionId, calls('read_cases', { caseId }))).toMatchObject([
    { supportFound: { summary, verification: 'verified' }, answerReadyUnderOperations: reply },
  ])
  await founder.investigateCase({ workspaceSlug, caseId })
  const { href } = (await founder.getCase({ caseId })).investigation!
  const again = { executionId: href!.split('/').at(-1)!, deviceId: 'sample' }
  const { turn } = await founder.claimRunnerWork(again)
  expect(turn?.situation).toContain(`from it, to plan what it needs`)
})
