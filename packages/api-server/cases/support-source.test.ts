// The inbox against a real support desk: what customers write comes in, and what the founder approves goes out once.
import { randomUUID } from 'node:crypto'
import type { CaseCommand } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { happened } from '../happenings/happening.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { type SupportDesk, startSupportDesk } from '../testing/support-tool-server.ts'
import { until } from '../testing/test-server.ts'
import { caseSituation } from './case-situation.ts'
import { importPage } from './import-cases.ts'
import { beginCheckBacks, importNews } from './keep-cases-current.ts'
import { supportSourcesOf } from './known-sources.ts'

let at: FounderAtWork
let desk: SupportDesk
let own: { workspaceSlug: string }
let place: { workspaceId: string }
let connectionId: string
let clock = 0

beforeAll(async () => {
  at = await founderAtWork({ now: () => new Date(Date.now() + clock), clocks: false })
})
afterAll(() => at.close())

beforeEach(async () => {
  desk = await startSupportDesk()
  const { id, slug } = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  own = { workspaceSlug: slug }
  place = { workspaceId: id }
  const { url, token } = desk
  ;({ id: connectionId } = await at.founder.saveCompanyMcpConnection({ ...place, url, token }))
  return () => desk.close()
})

const sync = () => at.founder.syncCxConnection({ ...own, connectionId })
const connection = () => at.founder.getCxConnection(own)
const listed = async (filter: 'open' | 'resolved' = 'open') =>
  (await at.founder.listCases({ ...own, filter })).items
const open = async () => at.founder.getCase({ caseId: (await listed())[0]!.id })

async function act(command: CaseCommand, { before = () => {} }: { before?: () => void } = {}) {
  const { id: caseId, work } = await open()
  const { workflowRevision, draftEventId } = await at.founder.updateCaseDraft({
    ...own,
    caseId,
    expectedWorkflowRevision: work.revision,
    draft: command,
  })
  const { id: actionId, actionHash } = await at.founder.proposeCaseAction({
    ...own,
    caseId,
    expectedWorkflowRevision: workflowRevision,
    draftEventId,
    kind: command.kind,
  })
  before()
  const { dispatch } = await at.founder.decideAction({
    actionId,
    decision: 'approve',
    expectedActionHash: actionHash,
  })
  return { caseId, dispatch: dispatch!, record: await at.founder.getCase({ caseId }) }
}
const reply = (content = 'It is on its way.'): CaseCommand => ({ kind: 'send_reply', content })

/** The support agent looks into the case, and says what it found. */
async function look(
  more: object,
  id?: string,
  meanwhile: (executionId: string) => Promise<unknown> = async () => {},
) {
  const caseId = id ?? (await open()).id
  await at.founder.investigateCase({ ...own, caseId })
  const { investigation } = await at.founder.getCase({ caseId })
  const executionId = investigation!.href!.split('/').at(-1)!
  const { turn } = await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  await meanwhile(executionId)
  const found = { summary: 'Both booked.', nextStep: 'Answer.', disposition: 'needs_reply' }
  const input = { ...found, verification: { status: 'verified' }, ...more }
  const call = { executionId, callId: randomUUID(), name: 'report_case', input }
  const { answer } = await at.founder.callRunnerTool(call)
  await at.founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  return { told: turn!.situation, answer }
}

it('imports a backlog page by page, goes on where it was, and brings nothing twice', async () => {
  desk.state.pageSize = 2
  for (const id of ['a', 'b', 'c']) desk.writes(id, `Question ${id}`)
  expect(await connection()).toMatchObject({ status: 'Active', sync: { initialScanDone: false } })
  expect(await sync()).toEqual({ imported: 2, more: true, skipped: false })
  expect(await connection()).toMatchObject({ sync: { cursor: expect.anything(), initialScanDone: false } })
  const [one, other] = await Promise.all([sync(), sync()])
  expect([one, other]).toEqual([
    { imported: 1, more: false, skipped: false },
    { imported: 0, more: true, skipped: true },
  ])
  expect(await sync()).toMatchObject({ imported: 0, more: false })
  expect(await connection()).toMatchObject({ importedCases: 3, sync: { initialScanDone: true } })
  expect(await listed()).toHaveLength(3)
})

it('looks into the end of a backlog, and into what is written now', async () => {
  for (const id of ['a', 'b', 'c', 'd', 'e', 'f', 'g']) desk.writes(id, `Question ${id}`)
  const answered = desk.conversations.get('g')!
  answered.messages.push({ ...answered.messages[0]!, id: 'ours', author: 'support', content: 'Yes.' })
  await sync()
  const lookedInto = async () =>
    (await listed()).flatMap(one => (one.investigation ? one.latestMessage!.content : []))
  const latest = ['Question f', 'Question e', 'Question d', 'Question c', 'Question b']
  expect(await lookedInto()).toEqual(latest)
  desk.writes('a', 'Anybody there?')
  await sync()
  expect(await lookedInto()).toEqual(['Anybody there?', ...latest])
})

it('has read the news for everybody who asks meanwhile', async () => {
  desk.writes('a', 'Where is my refund?')
  let isAsked = false
  desk.state.meanwhile = () => {
    isAsked = true
    return new Promise(resolve => setTimeout(resolve, 200))
  }
  const first = importNews(at.services)
  await until(() => isAsked)
  const second = importNews(at.services).then(() => listed())
  expect(await second).toHaveLength(1)
  await first
})

it.each<[string, () => Promise<unknown>]>([
  ['disconnected', () => at.founder.removeCompanyMcpConnection(place)],
  [
    'paused',
    () =>
      at.founder.configureCxConnection({ ...own, configuration: { source: 'company-mcp', paused: true } }),
  ],
])('keeps nothing by itself of a page during which the source was %s', async (_, change) => {
  desk.writes('a', 'Where is my refund?')
  desk.state.meanwhile = change
  const [source] = supportSourcesOf(at.services.store, place.workspaceId)
  await expect(importPage(at.services, place.workspaceId, source!, { byItself: true })).rejects.toThrow(
    'changed meanwhile',
  )
  expect(await listed()).toEqual([])
})

it('knows its tool server again under another address, and takes another one for another', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  const { id: caseId } = await open()
  await at.founder.resolveCase({ ...own, caseId })
  const moveTo = ({ url, token }: Pick<SupportDesk, 'url' | 'token'>) =>
    at.founder.saveCompanyMcpConnection({ ...place, url, token })
  await moveTo({ ...desk, url: desk.url.replace('127.0.0.1', 'localhost') })
  desk.writes('b', 'Is a berth free?')
  await sync()
  expect(await listed('resolved')).toMatchObject([{ id: caseId }])
  // It was never a new backlog, so what came meanwhile is news.
  expect(await listed()).toMatchObject([{ investigation: { status: 'queued' } }])
  expect(await at.founder.getCase({ caseId })).toMatchObject({ source: { unavailableAt: null } })

  const other = await startSupportDesk()
  onTestFinished(() => other.close())
  other.writes('a', 'Do you sell boats?')
  await moveTo(other)
  await sync()
  expect(await listed()).toHaveLength(2)
  expect(await listed('resolved')).toHaveLength(1)
})

it('starts the founder’s own agent with what it listens to in a source, also one that was connected anew', async () => {
  const { sources } = await at.founder.listAutomations(own)
  expect(sources).toMatchObject([{ id: connectionId, label: expect.any(String), status: 'Active' }])
  const { id } = await at.founder.saveAutomation({
    ...own,
    enabled: true,
    config: {
      version: 2,
      engine: 'claude',
      model: 'claude-opus-5-5',
      name: 'Tally',
      guidance: 'Count it.',
      kind: 'reactive',
      eventSource: `cx:${connectionId}`,
      connectionId,
      eventTypes: ['customer.replied'],
    },
  })
  const runs = async () => {
    beginDueRuns(at.services.store)
    return (await at.founder.listAutomations(own)).automations.find(one => one.id === id)!.recentRuns
  }
  desk.writes('a', 'An old one')
  await sync()
  desk.writes('b', 'Where is my refund?')
  await sync()
  expect(await runs()).toEqual([])
  await at.founder.removeCompanyMcpConnection(place)
  await at.founder.saveCompanyMcpConnection({ ...place, url: desk.url, token: desk.token })
  desk.writes('b', 'Anybody there?')
  await sync()
  const [run] = await runs()
  const talk = await at.founder.getAutomationConversation({ ...own, runId: run!.id })
  const asked = (await listed()).find(one => one.latestMessage?.content === 'Anybody there?')!
  expect(talk.caseId).toBe(asked.id)
  expect(asked.investigation?.href).not.toBe(`/automations/runs/${run!.id}`)
  const takes = async (executionId: string) =>
    (await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })).turn!.situation
  expect(await takes(run!.id)).toContain('takes the place of what the support agent found')
  await at.founder.answerRunnerWork({ executionId: run!.id, outcome: { kind: 'completed' } })
  // What the founder says to it holds for every customer.
  const { runId } = await at.founder.replyToAutomation({
    ...own,
    runId: run!.id,
    message: 'Leave out names.',
  })
  await takes(runId)
  await at.founder.answerRunnerWork({ executionId: runId, outcome: { kind: 'completed' } })
  desk.writes('a', 'Another one')
  await sync()
  const next = (await runs()).find(one => one.id !== run!.id && one.id !== runId)!
  expect(await takes(next.id)).toContain('Leave out names.')
})

it('sends exactly the approved answer, and shows it in the conversation', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  const { dispatch, record } = await act(reply())
  expect(dispatch).toMatchObject({ status: 'Executed' })
  expect(desk.conversations.get('a')!.messages.map(({ content }) => content)).toEqual([
    'Where is my refund?',
    'It is on its way.',
  ])
  expect(record.messages.at(-1)).toMatchObject({ author: 'support', content: 'It is on its way.' })
  expect(record.events.map(({ kind }) => kind)).toEqual(['draft', 'action_receipt'])
  expect(record.actions).toMatchObject([{ dispatchState: 'succeeded' }])
  expect(await at.founder.listDecisionQueue(own)).toEqual([])
})

it('sends nothing when the customer wrote again meanwhile', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  const { dispatch, record } = await act(reply(), { before: () => desk.writes('a', 'Found it, thanks!') })
  expect(dispatch).toMatchObject({
    status: 'Failed',
    resultSummary: expect.stringContaining('nothing was sent'),
  })
  expect(record.messages.at(-1)).toMatchObject({ content: 'Found it, thanks!' })
  expect(record.investigation).toMatchObject({ status: 'queued' })
  expect(desk.conversations.get('a')!.messages).toHaveLength(2)
})

it('sends no second answer while nobody knows what became of the first', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  let answer: ((said: unknown) => void) | undefined
  desk.state.interrupt = () => new Promise(resolve => (answer = resolve))
  const first = act(reply())
  await until(async () => Boolean(answer))
  await expect(act(reply())).rejects.toThrow('on its way')
  answer!('ok?')
  expect((await first).dispatch).toMatchObject({ status: 'Approved', error: true })
  await expect(act(reply())).rejects.toThrow('Say first what you found')
  const executionId = (await open()).actions[0]!.executionId!
  await at.founder.resolveWorkspaceOperation({ ...place, executionId, applied: false })
  desk.state.interrupt = null
  expect((await act(reply())).dispatch).toMatchObject({ status: 'Executed' })
})

it('voids what was proposed for a case that changed, and refuses a stale draft', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  const { id: caseId, work } = await open()
  const draft = { ...own, caseId, expectedWorkflowRevision: work.revision, draft: reply() }
  const saved = await at.founder.updateCaseDraft(draft)
  await expect(at.founder.updateCaseDraft(draft)).rejects.toThrow('changed since you opened it')
  const { id: actionId, actionHash } = await at.founder.proposeCaseAction({
    ...own,
    caseId,
    expectedWorkflowRevision: saved.workflowRevision,
    draftEventId: saved.draftEventId,
    kind: 'send_reply',
  })
  expect(await at.founder.listDecisionQueue(own)).toMatchObject([{ id: actionId, caseId }])
  desk.writes('a', 'Found it!')
  await sync()
  await expect(
    at.founder.decideAction({ actionId, decision: 'approve', expectedActionHash: actionHash }),
  ).rejects.toThrow('already decided')
  expect((await open()).actionRows).toMatchObject([{ id: actionId, status: 'Superseded' }])
  expect(desk.conversations.get('a')!.messages).toHaveLength(2)
})

it.each<[string, NonNullable<SupportDesk['state']['interrupt']>, object]>([
  [
    'refuses',
    async () => ({ status: 'rejected', message: 'Closed by law' }),
    { status: 'Failed', resultSummary: expect.stringContaining('Closed by law') },
  ],
  [
    'sends, but its answer gets lost',
    async change => {
      change()
      throw new Error('boom')
    },
    { status: 'Executed' },
  ],
  ['answers nothing that can be understood', async () => 'ok?', { status: 'Approved', error: true }],
])('tells what became of an answer when the source %s', async (_what, interrupt, dispatch) => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  desk.state.interrupt = interrupt
  expect((await act(reply())).dispatch).toMatchObject(dispatch)
})

it('learns from the next import that an answer went out whose confirmation got lost', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  desk.state.interrupt = async change => {
    // Neither the call nor the look after it is answered.
    change()
    desk.state.meanwhile = () => Promise.reject(new Error('boom'))
    throw new Error('boom')
  }
  expect((await act(reply())).dispatch).toMatchObject({ status: 'Approved', error: true })
  desk.state.meanwhile = null
  await sync()
  expect(await open()).toMatchObject({ actions: [{ dispatchState: 'succeeded' }], messages: [{}, {}] })
  desk.state.interrupt = null
  expect((await act(reply('Anything else?'))).dispatch).toMatchObject({ status: 'Executed' })
})

it('closes here what was merged or deleted in the source, and sends nothing there', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  desk.conversations.delete('a')
  expect((await act(reply())).dispatch).toMatchObject({ status: 'Failed' })
  const { dispatch, record } = await act({ kind: 'set_status', status: 'closed' })
  expect(dispatch).toMatchObject({
    status: 'Executed',
    resultSummary: expect.stringContaining('closed here'),
  })
  expect(record.work).toMatchObject({ state: 'resolved', outcome: 'founder_closed' })
})

type Said = [author: string, content: string]
it.each<[string, { before?: Said; meanwhile?: Said }]>([
  ['a colleague said the same before', { before: ['support', 'It is on its way.'] }],
  ['a colleague says something else', { meanwhile: ['support', 'We are looking.'] }],
  ['the customer says the same', { meanwhile: ['customer', 'It is on its way.'] }],
])('takes no answer for sent because %s', async (_what, { before, meanwhile }) => {
  const isSaid = ([author, content]: Said) => {
    const { messages } = desk.conversations.get('a')!
    messages.push({ ...messages[0]!, id: randomUUID(), author, content })
  }
  desk.writes('a', 'Where is my refund?')
  if (before) isSaid(before)
  await sync()
  desk.state.interrupt = async () => {
    if (meanwhile) isSaid(meanwhile)
    throw new Error('boom')
  }
  expect((await act(reply())).dispatch).toMatchObject({ status: 'Approved', error: true })
})

it('sets a status in the source, and the case follows', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  const capabilities = await at.founder.getCaseCapabilities({ ...own, caseId: (await open()).id })
  expect(capabilities).toMatchObject({ available: true, reply: { supported: true, maxLength: 2000 } })
  expect(capabilities.statuses.map(({ value }) => value)).toEqual(['open', 'waiting', 'closed'])
  const { record } = await act({ kind: 'set_status', status: 'closed' })
  expect(record).toMatchObject({
    sourceStatus: { value: 'closed' },
    work: { state: 'resolved', outcome: 'founder_closed' },
  })
  desk.writes('a', 'Once more')
  desk.conversations.get('a')!.status = { value: 'open', category: 'open' }
  await sync()
  expect(await open()).toMatchObject({ work: { state: 'open', outcome: null } })
})

it('lets the agent advise only what the source can set, also once its answer was sent', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  const advising = (value: string) => look({ status: { value, reason: 'We asked for the date.' } })
  await advising('waiting')
  const { record } = await act(reply())
  expect(record.triage?.reports).toMatchObject([{ sourceRevision: record.sourceRevision }])
  await expect(advising('pending')).rejects.toThrow('open, waiting (Waiting on customer), closed')
})

it('closes a case here where the source keeps no status, until the customer writes again', async () => {
  desk.state.statuses = null
  desk.writes('a', 'Where is my refund?')
  await sync()
  await at.founder.resolveCase({ ...own, caseId: (await open()).id })
  expect(await listed()).toEqual([])
  const conversation = desk.conversations.get('a')!
  Object.assign(conversation, { topic: 'Refunds', changed: conversation.changed + 100 })
  expect(await sync()).toMatchObject({ imported: 1 })
  expect(await listed('resolved')).toMatchObject([{ work: { lastUnansweredCustomerAt: null } }])
  Object.assign(conversation, { messages: [...conversation.messages, conversation.messages[0]!] })
  desk.writes('a', 'It did not come')
  conversation.changed += 200
  await sync()
  expect(await listed()).toHaveLength(1)
})

it('keeps a case closed that the founder closed here, until its source says otherwise', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  await at.founder.resolveCase({ ...own, caseId: (await open()).id })
  const conversation = desk.conversations.get('a')!
  // A colleague answers in the desk itself.
  const says = (changes: object) =>
    Object.assign(conversation, { changed: conversation.changed + 100, ...changes })
  const answer = { ...conversation.messages[0]!, id: 'late', author: 'support', content: 'Sent today.' }
  says({ messages: [...conversation.messages, answer] })
  await sync()
  expect(await listed('resolved')).toHaveLength(1)
  says({ status: { value: 'waiting', category: 'pending' } })
  await sync()
  expect(await listed()).toHaveLength(1)
})

it('hears a customer again whose source goes on calling the conversation closed', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  const { record } = await act({ kind: 'set_status', status: 'closed' })
  expect(record.work.state).toBe('resolved')
  desk.writes('a', 'It did not come')
  await sync()
  expect(await listed()).toMatchObject([
    { sourceStatus: { value: 'closed' }, investigation: { status: 'queued' } },
  ])
  const conversation = desk.conversations.get('a')!
  Object.assign(conversation, { topic: 'Refunds', changed: conversation.changed + 100 })
  await sync()
  expect(await listed()).toHaveLength(1)
  // Once somebody has answered, the source is right again.
  await act(reply())
  expect(await listed('resolved')).toHaveLength(1)
})

it('imports what comes after a conversation that never ends', async () => {
  desk.writes('a', 'First')
  const conversation = desk.conversations.get('a')!
  const first = conversation.messages[0]!
  const later = (minute: number) => new Date(Date.parse(first.at) + minute * 60_000).toISOString()
  for (let minute = 1; minute <= 1000; minute++)
    conversation.messages.push({ ...first, id: `more ${minute}`, content: `${minute}`, at: later(minute) })
  // Some systems name the newest first.
  conversation.messages.reverse()
  desk.writes('b', 'And me?')
  expect(await sync()).toMatchObject({ imported: 2 })
  const { id: caseId } = (await listed()).find(item => item.latestMessage?.content !== 'And me?')!
  const { messages } = await at.founder.getCase({ caseId })
  expect([messages.length, messages.at(-1)?.content]).toEqual([1000, '1000'])
})

it('takes a conversation of which the source knows little, and its status by the value alone', async () => {
  const nothing = { subject: null, customer: null, topic: null, severity: null }
  desk.writes('a', 'Where is my refund?')
  Object.assign(desk.conversations.get('a')!, { ...nothing, status: 'waiting' })
  desk.writes('b', 'Thanks!')
  Object.assign(desk.conversations.get('b')!, { ...nothing, status: 'closed' })
  expect(await sync()).toMatchObject({ imported: 2 })
  expect(await open()).toMatchObject({
    sourceStatus: { value: 'waiting', label: 'Waiting on customer', category: 'pending' },
  })
  expect(await listed('resolved')).toHaveLength(1)
})

it('says so when the source is gone, and keeps the cases', async () => {
  desk.writes('a', 'Where is my refund?')
  await sync()
  const { id: caseId } = await open()
  await desk.close()
  await expect(sync()).rejects.toThrow(/tool server/)
  expect(await connection()).toMatchObject({ sync: { lastError: expect.stringContaining('tool server') } })
  await at.founder.removeCompanyMcpConnection(place)
  expect(await connection()).toBeNull()
  expect(await at.founder.getCase({ caseId })).toMatchObject({
    source: { unavailableAt: expect.any(String) },
  })
  expect(await at.founder.getCaseCapabilities({ ...own, caseId })).toMatchObject({ available: false })
})

it('keeps what the support agent found, and looks again when the agent asked for it', async () => {
  desk.writes('a', 'Two boats on one berth')
  await sync()
  const { id: caseId } = await open()
  await at.founder.investigateCase({ ...own, caseId })
  const runId = (await open()).investigation!.href!.split('/').at(-1)!
  await at.founder.claimRunnerWork({ executionId: runId, deviceId: 'sample' })
  const report = (input: object) =>
    at.founder.callRunnerTool({
      executionId: runId,
      callId: randomUUID(),
      name: 'report_case',
      input: {
        summary: 'Both booked at once.',
        nextStep: 'Fix the lock.',
        disposition: 'needs_work',
        verification: { status: 'verified' },
        ...input,
      },
    })
  const productWork = {
    title: 'Lock berths',
    description: 'One booking a berth.',
    acceptanceCriteria: 'No doubles.',
  }
  const early = await report({ verification: { status: 'needs_evidence' }, reply: 'Too early' })
  expect(early.answer).toMatchObject({ replyOffered: false, replyWithheld: expect.any(String) })
  expect((await open()).suggestions).toEqual([])
  await report({ reply: 'We are on it.', diagnosis: 'verified_bug', productWork })
  await expect(
    report({ verification: { status: 'needs_evidence' }, diagnosis: 'verified_bug', productWork }),
  ).rejects.toThrow('suspected bug')
  await expect(
    report({ waitFor: { on: 'fix', until: new Date().toISOString(), note: 'Now' } }),
  ).rejects.toThrow('time to come')
  const until = new Date(Date.now() + 60_000).toISOString()
  await report({
    diagnosis: 'verified_bug',
    productWork,
    waitFor: { on: 'fix', until, note: 'The new lock' },
  })
  const found = await open()
  expect(found).toMatchObject({
    suggestions: [{ content: 'We are on it.' }],
    triage: {
      groups: [
        {
          diagnosis: 'verified_bug',
          productWorkItem: { title: 'Lock berths' },
          bugBuild: { state: 'proposed' },
        },
      ],
      reports: [{ caseId, sourceRevision: found.sourceRevision }],
    },
    work: { dueReason: 'check_back', dueAt: until },
  })
  const [item] = await at.founder.listWorkItems(own)
  expect(item!.document.evidence).toEqual([{ kind: 'case', label: expect.any(String), ref: caseId }])
  // The second look made no second item and no second Build.
  expect((await at.founder.listDecisionQueue(own)).map(row => row.kind === 'action' && row.type)).toEqual([
    'start_build',
  ])
  await at.founder.answerRunnerWork({ executionId: runId, outcome: { kind: 'completed' } })
  beginCheckBacks(at.services)
  const { dueAt, revision } = (await open()).work
  expect(dueAt).toBe(until)
  clock = 120_000
  beginCheckBacks(at.services)
  // The answer that the founder is writing still fits.
  expect(await open()).toMatchObject({ work: { dueAt: null, revision }, investigation: { status: 'queued' } })
  const { store } = at.services
  const talk = store.get<ConversationRow>('SELECT * FROM conversations ORDER BY rowid DESC')!
  expect(caseSituation(store, talk)?.text).toContain('waiting on a fix: The new lock')
  // Whoever writes before that day ends the wait, and the agent is to set it again.
  expect(caseSituation(store, talk)?.text).toMatch(/ends that wait, which was until \w{3},? \d+ \w+/)
})

it('keeps the date to look again while the agent is off, also when the customer writes', async () => {
  desk.writes('a', 'Two boats on one berth')
  await sync()
  const { id: caseId } = await open()
  const dueAt = new Date(Date.now() + clock - 1).toISOString()
  at.services.store.write(() =>
    at.services.store.run('UPDATE cases SET check_back_at = ? WHERE id = ?', dueAt, caseId),
  )
  const { automations } = await at.founder.listAutomations(own)
  const { id } = automations.find(({ config }) => config.name === 'Support')!
  const turn = (enabled: boolean) => at.founder.setAutomationEnabled({ ...own, id, enabled })
  await turn(false)
  desk.writes('a', 'Now there are three')
  await sync()
  beginCheckBacks(at.services)
  expect(await open()).toMatchObject({ work: { dueAt }, investigation: null })
  await turn(true)
  beginCheckBacks(at.services)
  expect(await open()).toMatchObject({ work: { dueAt: null }, investigation: { status: 'queued' } })
  // On again after a pause, it doesn't work off what waited before.
  await turn(false)
  await turn(true)
  expect(await open()).toMatchObject({ investigation: null })
  // What came meanwhile and the date that passed are one look.
  await turn(false)
  at.services.store.write(() =>
    at.services.store.run('UPDATE cases SET check_back_at = ? WHERE id = ?', dueAt, caseId),
  )
  desk.writes('a', 'And four')
  await sync()
  await turn(true)
  beginDueRuns(at.services.store)
  beginCheckBacks(at.services)
  expect(await open()).toMatchObject({ investigation: { status: 'queued', href: expect.any(String) } })
})

it('looks again on the day that it named, though the founder answered the customer while its tool was away', async () => {
  desk.writes('a', 'The lock is broken.')
  await sync()
  const until = new Date(Date.now() + clock + 60_000).toISOString()
  await look({ waitFor: { on: 'fix', until, note: 'Tell them that it is mended.' } })
  desk.writes('a', 'Thanks, I wait for that.')
  await sync()
  beginDueRuns(at.services.store)
  const executionId = (await open()).investigation!.href!.split('/').at(-1)!
  const outcome = { kind: 'failed', message: 'Out of its limit.', reason: 'tool-away' } as const
  await at.founder.answerRunnerWork({ executionId, outcome })
  const talk = desk.conversations.get('a')!
  const answer = { ...talk.messages[0]!, id: 'ours', author: 'support', content: 'It won’t be long.' }
  Object.assign(talk, { changed: talk.changed + 100, messages: [...talk.messages, answer] })
  await sync()
  clock += 120_000
  beginCheckBacks(at.services)
  expect((await open()).investigation).toEqual({ status: 'queued' })
})

it('looks, once it is on again, into what came meanwhile and still waits for a look', async () => {
  for (const id of ['a', 'b', 'c', 'd']) desk.writes(id, `Question ${id}`)
  await sync()
  const { automations } = await at.founder.listAutomations(own)
  const { id } = automations.find(({ config }) => config.name === 'Support')!
  await at.founder.setAutomationEnabled({ ...own, id, enabled: false })
  for (const id of ['b', 'c', 'd', 'e']) desk.writes(id, `News of ${id}`)
  await sync()
  const waiting = async () =>
    (await listed())
      .filter(({ investigation }) => investigation?.status === 'queued' && !investigation.href)
      .map(({ latestMessage }) => latestMessage!.content)
      .sort()
  expect(await waiting()).toEqual([])
  // One is answered in the desk itself, and into one the founder lets it look at once.
  const answered = desk.conversations.get('c')!
  const answer = { ...answered.messages[0]!, id: 'ours', author: 'support', content: 'All is well.' }
  Object.assign(answered, { changed: answered.changed + 100, messages: [...answered.messages, answer] })
  await sync()
  const asked = (await listed()).find(({ latestMessage }) => latestMessage!.content === 'News of d')!
  await look({}, asked.id)
  await at.founder.setAutomationEnabled({ ...own, id, enabled: true })
  expect(await waiting()).toEqual(['News of b', 'News of e'])
})

it('looks, once it is on again after months, only into what came in the last week', async () => {
  desk.writes('a', 'Question')
  await sync()
  const { automations } = await at.founder.listAutomations(own)
  const { id } = automations.find(({ config }) => config.name === 'Support')!
  await at.founder.setAutomationEnabled({ ...own, id, enabled: false })
  for (const [customer, days] of [
    ['b', 60],
    ['c', 0],
  ] as const) {
    desk.writes(customer, `News of ${customer}`)
    await sync()
    clock += days * 86_400_000
  }
  await at.founder.setAutomationEnabled({ ...own, id, enabled: true })
  const queued = (await listed()).filter(({ investigation }) => investigation?.status === 'queued')
  expect(queued.map(({ latestMessage }) => latestMessage!.content)).toEqual(['News of c'])
})

it('counts advice as old when the customer wrote while the agent was looking', async () => {
  desk.writes('a', 'Two boats on one berth')
  await sync()
  const { id: caseId, sourceRevision } = await open()
  await at.founder.investigateCase({ ...own, caseId })
  const executionId = (await open()).investigation!.href!.split('/').at(-1)!
  await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  desk.writes('a', 'Now there are three')
  await sync()
  const input = {
    summary: 'They sorted it out.',
    nextStep: 'Close it.',
    disposition: 'ready_to_close',
    verification: { status: 'verified' },
  }
  await at.founder.callRunnerTool({ executionId, callId: randomUUID(), name: 'report_case', input })
  const record = await open()
  expect(record.triage).toMatchObject({
    groups: [{ relevance: 'Close it.' }],
    reports: [{ caseId, sourceRevision }],
  })
  expect(record.sourceRevision).not.toBe(sourceRevision)
})

it('offers no answer to what somebody has said since, nor beside a later look that withholds its own', async () => {
  desk.writes('a', 'Two boats on one berth')
  await sync()

  const offered = async () => (await open()).suggestions.map(({ content }) => content)
  const reviews = async () => (await at.founder.listAutomations(own)).supportReviews.length
  await look({ reply: 'Take the other one.' })
  expect([await offered(), await reviews()]).toEqual([['Take the other one.'], 1])
  await look({})
  expect(await offered()).toEqual([])
  await look({ reply: 'Take the third one.' })
  desk.writes('a', 'And how long may it be?')
  await sync()
  expect([await offered(), await reviews()]).toEqual([[], 0])
})

it('tells the support agent which answer still lies unsent, and that the founder’s own stays', async () => {
  desk.writes('a', 'Two boats on one berth')
  await sync()
  expect((await look({ reply: 'Take the other one.' })).answer).toMatchObject({ replyOffered: true })
  const again = await look({ reply: 'Take berth 4.' })
  expect(again.told).toContain('"unsentAnswer":"Take the other one."')
  expect(again.answer).toMatchObject({ replyOffered: true, mayBeEdited: expect.any(String) })
  const { id: caseId, work } = await open()
  await at.founder.updateCaseDraft({
    ...own,
    caseId,
    expectedWorkflowRevision: work.revision,
    draft: reply('Take berth 5.'),
  })
  const { told, answer } = await look({ reply: 'Take berth 6.' })
  expect(told).toContain('"unsentAnswer":"Take berth 5."')
  expect(answer).toMatchObject({
    replyOffered: false,
    replyWithheld: expect.stringContaining('founder’s own'),
  })
  await act(reply('Take berth 5.'))
  const after = await look({ reply: 'Is it free now?' })
  expect(after.told).not.toContain('unsentAnswer')
  expect(after.told).toContain('No answer lies in the reply field')
  expect(after.answer).toMatchObject({ replyOffered: true })
})

it('tells the support agent which answer was taken away with an operation of an earlier look', async () => {
  desk.writes('a', 'Two boats on one berth')
  await sync()
  await look({ reply: 'You have your money back.' })
  const { mission_id } = at.services.store.get<{ mission_id: string }>(
    'SELECT conversation_id AS mission_id FROM runs ORDER BY rowid DESC LIMIT 1',
  )!
  await look({ reply: 'Take berth 4.' })
  const refund = { id: 'refund', workspace_id: place.workspaceId, mission_id }
  at.services.store.write(touch => happened(at.services.store, touch, 'operation', 'notDone', refund))
  expect(await open()).toMatchObject({ suggestions: [] })
  const { told } = await look({})
  expect(told).toContain('"takenAnswer":"Take berth 4."')
  expect(told).not.toContain('You have your money back.')
  // That look left none.
  expect((await look({})).told).not.toContain('takenAnswer')
})

it('tells the support agent in other cases what the founder changed in its answers, and nothing of blanks', async () => {
  desk.writes('a', 'Which berth is mine?')
  await sync()
  await look({ reply: 'Dear customer, take berth 4.' })
  await act(reply('Hi Ida, take berth 4. Yours, Ada'))
  // What is added later is no other version of it.
  await act(reply('The key is in the box.'))
  desk.writes('b', 'When do you open?')
  await sync()
  const { told } = await look({ reply: 'At nine.\nAda' })
  const changed = [{ offered: 'Dear customer, take berth 4.', sent: 'Hi Ida, take berth 4. Yours, Ada' }]
  expect(told).toContain(`\n${JSON.stringify(changed)}`)
  await act(reply('At nine.\n\nAda'))
  desk.writes('c', 'Is there a crane?')
  await sync()
  expect((await look({})).told).toContain(`\n${JSON.stringify(changed)}`)
})

it('tells the support agent that its answer comes too late', async () => {
  desk.writes('a', 'Two boats on one berth')
  await sync()
  const answered = await look({ reply: 'Take berth 5.' }, undefined, () => act(reply('Take berth 4.')))
  expect(answered.answer).toMatchObject({
    replyOffered: false,
    replyWithheld: expect.stringContaining('answered'),
  })
  const written = await look({ reply: 'Take the other one.' }, undefined, async () => {
    desk.writes('a', 'And how long may it be?')
    await sync()
  })
  expect(written.answer).toMatchObject({
    replyOffered: false,
    replyWithheld: expect.stringContaining('again'),
  })
})

it('tells each look at a case what the founder rejected there, whoever was looked at since', async () => {
  for (const id of ['a', 'b']) desk.writes(id, `Question ${id}`)
  await sync()
  const [one, other] = (await listed()).map(({ id }) => id)
  await look({}, one, async executionId => {
    const input = { slug: 'build-rules', archive: true, reason: 'Outdated' }
    const call = { executionId, callId: randomUUID(), name: 'propose_rule_change', input }
    await at.founder.callRunnerTool(call)
  })
  const [action] = (await at.founder.listDecisionQueue(own)).filter(row => row.kind === 'action')
  const { id: actionId, actionHash } = action!
  await at.founder.decideAction({ actionId, decision: 'reject', expectedActionHash: actionHash })
  const told = []
  for (const caseId of [other, other, one, one]) {
    clock += 60_000
    told.push((await look({}, caseId)).told.includes(`(proposal ${actionId})`))
  }
  expect(told).toEqual([true, false, true, true])
})

it('lists a case for the founder once there is news for a customer who was answered', async () => {
  desk.writes('a', 'Two boats on one berth')
  await sync()
  await act(reply('We are mending it, and will tell you.'))
  const needsMe = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  const reviews = async () => (await at.founder.listAutomations(own)).supportReviews.length
  expect(await needsMe()).toBe(0)
  await look({ summary: 'It is mended.', reply: 'It works again.' })
  expect([await needsMe(), await reviews()]).toEqual([1, 1])
  await act(reply('It works again.'))
  expect([await needsMe(), await reviews()]).toEqual([0, 0])
})
