// What stands still until somebody or something sets it going again.
import { DAY_MS } from '@quorvane/operating-contracts'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import { receiveCase } from '../cases/receive-case.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

let at: FounderAtWork
let clock: number
beforeEach(async () => {
  clock = Date.parse('2026-03-04T05:00:00Z')
  at = await founderAtWork({ now: () => new Date(clock) })
})
afterEach(() => at.close())

const own = () => ({ workspaceSlug: at.workspaceSlug })
const troubles = (company = own()) => at.founder.listTroubles(company)
const customerWrites = (title: string, workspaceId = at.workspace.id) =>
  at.services.store.write(touch =>
    receiveCase(at.services.store, touch, workspaceId, {
      title,
      customerRef: 'Åsa',
      topic: '',
      messages: [{ author: 'customer', content: 'Broken', at: new Date(clock).toISOString() }],
    }),
  )
const pass = (days: number) => {
  clock += days * DAY_MS
  beginDueRuns(at.services.store)
}

type Outcome = Parameters<typeof at.founder.answerRunnerWork>[0]['outcome']
/** All runs that wait for a device, in every company. */
async function runsEnd(outcome: Outcome = { kind: 'completed' }) {
  const open = at.services.store.all<{ id: string }>('SELECT id FROM runs WHERE finished_at IS NULL')
  for (const { id: executionId } of open) {
    await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await at.founder.answerRunnerWork({ executionId, outcome })
  }
}

it('names agents whose tool serves nobody, in each company and for as long as that takes', async () => {
  const other = await at.founder.createWorkspace({ name: 'Second', timezone: 'UTC' })
  for (const title of ['Late', 'Lost', 'Wet']) customerWrites(title)
  customerWrites('Dry', other.id)
  expect(await troubles()).toEqual([])
  pass(1)
  const message = 'You have reached your Codex limit.'
  const until = new Date(clock + 7 * DAY_MS).toISOString()
  await runsEnd({ kind: 'failed', message, reason: 'tool-away', until })
  for (const days of [0, 2, 4]) {
    pass(days)
    expect(await troubles()).toMatchObject([
      {
        title: '“Support” and “Brief” wait for their agent tool',
        detail: `${message} 3 customers wait for a look. They go on without you once that is over.`,
      },
    ])
    expect(await troubles({ workspaceSlug: other.slug })).toMatchObject([
      { detail: expect.stringContaining('1 customer waits') },
    ])
  }
  pass(2)
  // The brief is written now, and would tell of itself that it broke off.
  expect(await troubles()).toMatchObject([{ title: '“Support” waits for its agent tool' }])
  for (const _customer of ['Late', 'Lost', 'Wet']) {
    await runsEnd()
    pass(0)
  }
  expect(await troubles()).toEqual([])
})

it('names what broke off, whatever succeeds elsewhere, until it comes to its end', async () => {
  const caseId = customerWrites('Late')
  pass(0)
  await runsEnd({ kind: 'failed', message: 'It stopped.' })
  customerWrites('Lost')
  pass(0)
  await runsEnd()
  const [late] = await troubles()
  expect(late).toMatchObject({
    title: 'Support could not look into “Late”',
    detail: 'It stopped. Press “Retry investigation” in the case’s details, or send the agent a message.',
    route: `/operations/cases/${caseId}`,
  })
  pass(1)
  await runsEnd({ kind: 'failed', message: 'It stopped.' })
  const [, brief] = await troubles()
  expect(brief!.title).toBe('“Brief” broke off')
  // At work on it again, it stands still no longer, whatever it asks meanwhile.
  await at.founder.replyToAutomation({ ...own(), runId: brief!.route.split('/').pop()!, message: 'Go on' })
  expect(await troubles()).toEqual([late])
  await runsEnd({ kind: 'failed', message: 'It stopped.' })
  expect(await troubles()).toMatchObject([late, { title: brief!.title }])
  await at.founder.investigateCase({ ...own(), caseId })
  pass(1)
  await runsEnd()
  expect(await troubles()).toEqual([])
})

it('names a design that came to nothing until its agent hears of it', async () => {
  const { sessionId } = await at.founder.startMission({ ...own(), objective: 'Draw it' })
  const [{ jobId }] = (await at.agent.reports(
    sessionId,
    calls('request_design', { title: 'Board', prompt: 'x' }),
  )) as [{ jobId: string }]
  await at.agent.ends(sessionId)
  await at.founder.claimRunnerWork({ executionId: jobId, deviceId: 'sample' })
  const result = { success: false as const, summary: 'No browser was found.', failure: 'No browser' }
  await at.founder.deliverRunnerDesign({ jobId, executionId: jobId, result })
  expect(await troubles()).toMatchObject([
    { title: '“Board” could not be drawn', route: `/initiatives/${sessionId}?review=design-${jobId}` },
  ])
  await at.founder.steerMission({ sessionId, content: 'Go on without it' })
  await at.agent.ends(sessionId)
  expect(await troubles()).toEqual([])
})
