// What the support agent asks about one customer may wait for the founder for days.
import { randomUUID } from 'node:crypto'
import { builtInOf } from '@quorvane/operating-contracts'
import { beforeEach, expect, it } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import { connectSampleDevice } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { receiveCase } from './receive-case.ts'

let at: FounderAtWork
let own: { workspaceSlug: string }
beforeEach(async () => {
  at = await founderAtWork()
  own = { workspaceSlug: at.workspaceSlug }
  return () => at.close()
})

const look = () => beginDueRuns(at.services.store)
const investigation = async (caseId: string) => (await at.founder.getCase({ caseId })).investigation

function writes(title: string) {
  const { store } = at.services
  const messages = [{ author: 'customer', content: title, at: '2026-03-01T00:00:00Z' }]
  const said = { title, customerRef: 'Åsa', topic: '', messages }
  return store.write(touch => receiveCase(store, touch, at.workspace.id, said))
}

/** The agent looks into the case, and stops at a question. */
async function asksAbout(caseId: string) {
  look()
  const executionId = (await investigation(caseId))!.href!.split('/').at(-1)!
  await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  const id = randomUUID()
  const prompt = { kind: 'prompt', id, asks: 'question', toolName: 'Ask', input: {} } as const
  await at.founder.reportRunnerTurn({ executionId, entries: [prompt] })
  return {
    executionId,
    answer: () => at.founder.answerRunPrompt({ id, decision: 'allow' }),
    end: () => at.founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } }),
  }
}

it('keeps it from no other case, until three questions wait', async () => {
  const [first, second, third, fourth] = ['Berths', 'Prices', 'Maps', 'Boats'].map(writes)
  const asked = await asksAbout(first!)
  await asksAbout(second!)
  await asksAbout(third!)
  const begins = async () => {
    look()
    return !!(await investigation(fourth!))!.href
  }
  expect(await begins()).toBe(false)
  await asked.answer()
  expect(await begins()).toBe(false)
  await asked.end()
  expect(await begins()).toBe(true)
})

it('leaves another look at the same case until it is answered', async () => {
  const [asking, other] = ['Berths', 'Prices'].map(writes)
  const asked = await asksAbout(asking!)
  await at.founder.investigateCase({ ...own, caseId: asking! })
  look()
  expect(await investigation(asking!)).toEqual({ status: 'queued' })
  const { end } = await asksAbout(other!)
  await end()
  await asked.answer()
  look()
  expect(await investigation(asking!)).toEqual({ status: 'queued' })
  await asked.end()
  look()
  expect((await investigation(asking!))?.href).not.toContain(asked.executionId)
})

it('asks all of them again once the laptop that was closed on them is open', async () => {
  const cases = ['Berths', 'Prices', 'Maps'].map(writes)
  const asked: Awaited<ReturnType<typeof asksAbout>>[] = []
  for (const caseId of cases) asked.push(await asksAbout(caseId))
  const outcome = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
  for (const { executionId } of asked) await at.founder.answerRunnerWork({ executionId, outcome })
  await connectSampleDevice(at.founder, null)
  for (const caseId of cases) await asksAbout(caseId)
  for (const caseId of cases)
    expect(await investigation(caseId)).toMatchObject({ activity: 'Waiting for your answer' })
})

it('hears the founder out beside another look, also once it is switched off', async () => {
  const [first, second] = ['Berths', 'Prices'].map(writes)
  const one = await asksAbout(first!)
  const two = await asksAbout(second!)
  await one.answer()
  await two.answer()
  const { automations } = await at.founder.listAutomations(own)
  const { id } = automations.find(({ config }) => builtInOf(config) === 'support')!
  await at.founder.setAutomationEnabled({ ...own, id, enabled: false })
  await at.founder.replyToAutomation({ ...own, runId: one.executionId, message: 'In March, too.' })
  await one.end()
  const { runs } = await at.founder.getAutomationConversation({ ...own, runId: one.executionId })
  expect(runs.map(({ status }) => status)).toEqual(['Completed', 'Queued'])
})

it('hears what the founder says about one customer while it looks into another’s case, but not into the same', async () => {
  const [first, second] = ['Berths', 'Prices'].map(writes)
  const { executionId: runId, answer, end } = await asksAbout(first!)
  await answer()
  await end()
  look()
  expect(await investigation(second!)).toMatchObject({ status: 'queued', href: expect.any(String) })
  const says = (message: string) => at.founder.replyToAutomation({ ...own, runId, message })
  const next = await says('It is free.')
  const { turn } = await at.founder.claimRunnerWork({ executionId: next.runId, deviceId: 'sample' })
  expect(turn!.messages).toMatchObject([{ content: 'It is free.' }])
  await at.founder.answerRunnerWork({ executionId: next.runId, outcome: { kind: 'completed' } })
  const other = (await investigation(second!))!.href!.split('/').at(-1)!
  await at.founder.answerRunnerWork({ executionId: other, outcome: { kind: 'completed' } })
  await at.founder.investigateCase({ ...own, caseId: first! })
  await expect(says('Until May.')).rejects.toThrow(/still at its last run/)
})

it('takes all that the founder answers in a row, however many cases that is', async () => {
  const runs: string[] = []
  for (const caseId of ['Berths', 'Prices', 'Maps'].map(writes)) {
    const { executionId, answer, end } = await asksAbout(caseId)
    await answer()
    await end()
    runs.push(executionId)
  }
  writes('Boats')
  look()
  for (const runId of runs) await at.founder.replyToAutomation({ ...own, runId, message: 'It is free.' })
})

it('makes one piece of work of a problem that two looks found side by side', async () => {
  const [one, two] = [await asksAbout(writes('Berths')), await asksAbout(writes('No berths'))]
  const reports = async ({ executionId }: typeof one, workItemId?: string) => {
    const { answer } = await at.founder.callRunnerTool({
      executionId,
      callId: randomUUID(),
      name: 'report_case',
      input: {
        summary: 'Both booked at once.',
        nextStep: 'Fix the lock.',
        disposition: 'needs_work',
        verification: { status: 'verified' },
        productWork: { workItemId, title: 'Lock', description: 'Late.', acceptanceCriteria: 'One each.' },
      },
    })
    return answer as { productWorkItem?: { id: string }; productHandoffError?: string }
  }
  await one.answer()
  await two.answer()
  const { id } = (await reports(two)).productWorkItem!
  expect((await reports(one)).productHandoffError).toContain(`“Lock” (${id})`)
  expect(await reports(one, id)).toMatchObject({ productWorkItem: { id } })
  expect(await at.founder.listWorkItems(own)).toMatchObject([{ document: { evidence: [{}, {}] } }])
})

it('has a case wait for the founder whose agent asks something though the company spoke last', async () => {
  const { store } = at.services
  const messages = [
    { author: 'customer', content: 'The money is on its way.', at: '2026-03-01T00:00:00Z' },
    { author: 'support', content: 'Thank you, we look out for it.', at: '2026-03-01T01:00:00Z' },
  ]
  const said = { title: 'Deposit', customerRef: 'Åsa', topic: '', messages }
  const caseId = store.write(touch => receiveCase(store, touch, at.workspace.id, said))
  const waiting = async () => [
    (await at.founder.listCases({ ...own, filter: 'needs_me' })).total,
    (await at.founder.listAutomations(own)).supportReviews.length,
  ]
  look()
  const runId = (await investigation(caseId))!.href!.split('/').at(-1)!
  await at.founder.claimRunnerWork({ executionId: runId, deviceId: 'sample' })
  expect(await waiting()).toEqual([0, 0])
  const found = { summary: 'Nothing tells.', nextStep: 'Look at the bank.', disposition: 'waiting' }
  const input = { ...found, verification: { status: 'needs_evidence' }, founderQuestions: ['Is it there?'] }
  await at.founder.callRunnerTool({ executionId: runId, callId: randomUUID(), name: 'report_case', input })
  const outcome = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
  await at.founder.answerRunnerWork({ executionId: runId, outcome })
  await connectSampleDevice(at.founder, null)
  const goesOn = async (executionId: string) => {
    await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await at.founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  }
  await goesOn((await investigation(caseId))!.href!.split('/').at(-1)!)
  expect(await waiting()).toEqual([1, 1])
  const told = async () => (await at.founder.getCase({ caseId })).triage!.groups![0]
  const summary = 'Nothing tells. Next: Look at the bank.'
  expect(await told()).toMatchObject({ summary, founderQuestions: ['Is it there?'] })
  const answered = await at.founder.replyToAutomation({ ...own, runId, message: 'Yes, since Monday.' })
  expect(await waiting()).toEqual([0, 0])
  expect(await told()).toMatchObject({ summary, founderQuestions: [] })
  await goesOn(answered.runId)
  // Whoever reads it by another way has read all news of it.
  const { items } = await at.founder.listNotifications({ workspaceId: at.workspace.id })
  const { href } = (await investigation(caseId))!
  expect(items.map(({ route }) => route)).toEqual([href, href])
})
