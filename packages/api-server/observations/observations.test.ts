// An observation from its first reading to its end, with the founder's clock in the test's hand.
import type { Measure, ObservationSettings } from '@quorvane/operating-contracts'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { companySituation } from '../automations/situation/company-situation.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { callHostTool } from '../host-tools/call-host-tool.ts'
import { METRICS } from '../integrations/tool-server/metric-tools.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { measureOf, observationOfMeasures } from '../testing/observation-config.ts'
import { until } from '../testing/test-server.ts'
import { startToolServer } from '../testing/tool-server.ts'
import { beginDueChecks } from './begin-check.ts'

let time: Date
let at: FounderAtWork
let own: { workspaceSlug: string }
beforeEach(async () => {
  time = new Date('2026-03-10T12:00:00Z')
  at = await founderAtWork({ now: () => time })
  own = { workspaceSlug: at.workspaceSlug }
})
afterEach(() => at.close())

const save = (measures: Measure[], fields: Partial<ObservationSettings> = {}) =>
  at.founder.saveObservation({ ...own, config: observationOfMeasures(measures, fields) })
const read = (id: string) => at.founder.getObservation({ ...own, id })

/** What the agent reads that writes the brief. */
const toldToBrief = () =>
  companySituation(at.services.store, { workspace_id: at.workspace.id } as ConversationRow)!.text

let calls = 0
async function use(runId: string, name: string, input: unknown) {
  const account = at.services.store.get<{ id: string }>('SELECT id FROM accounts')!
  return callHostTool(at.services, account.id, runId, { callId: `call ${++calls}`, name, input })
}
const claim = (executionId: string) => at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
const finish = (executionId: string) =>
  at.founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })

/** An initiative's agent puts numbers on record: one a day, ending on the last day named. */
async function record(
  values: [day: string, value: number][],
  metric: Record<string, unknown> = {},
  days?: number,
) {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Count' })
  const { run } = await at.founder.getMission({ sessionId })
  await claim(run!.id)
  let metricId = ''
  for (const [day, value] of values)
    ({ metricId } = (await use(run!.id, 'record_reading', {
      metric: {
        label: 'Paid bookings',
        description: 'Berths paid for',
        format: 'count',
        aggregation: 'total',
        goodDirection: 'up',
        ...metric,
      },
      value,
      days,
      observedAt: `${day}T10:00:00Z`,
      source: 'Payout list',
    })) as { metricId: string })
  return { metricId, missionId: sessionId, runId: run!.id }
}

const found = (measures: Measure[], more: Record<string, unknown> = {}) => ({
  overall: 'on_track',
  headline: 'More boaters book',
  summary: 'It grew.',
  findings: measures.map(({ id }) => ({ measureId: id, state: 'improving', explanation: 'Up.' })),
  ...more,
})

async function check(id: string, measures: Measure[], more: Record<string, unknown> = {}) {
  await at.founder.checkObservation({ ...own, id })
  const { currentRun } = await read(id)
  const { turn } = await claim(currentRun!.id)
  const told = await use(currentRun!.id, 'report_check', found(measures, more))
  await finish(currentRun!.id)
  return { runId: currentRun!.id, turn: turn!, told }
}

it('stands in the brief with what its latest check found', async () => {
  const measures = [measureOf({ label: 'Calls' })]
  const { id } = await save(measures)
  const { runId } = await check(id, measures, { attentionReason: 'Nobody counts the calls.' })
  const { automations } = await at.founder.listAutomations(own)
  const brief = automations.find(({ config }) => config.name === 'Brief')!
  const { turn } = await claim((await at.founder.runAutomation({ ...own, id: brief.id })).runId)
  expect(turn!.situation).toMatch(
    new RegExp(
      `/observe/${id}\\), .*: measurement failed; More boaters book; needs a look: Nobody counts the calls.`,
    ),
  )
  // What it missed, the founder tells it there.
  await at.founder.sendObservationMessage({ ...own, id, runId, message: 'There were 9 on Monday.' })
  const talk = (await read(id)).currentRun!.id
  await claim(talk)
  const content = 'Monday’s 9 calls count from the next check.'
  await at.founder.reportRunnerTurn({
    executionId: talk,
    entries: [{ kind: 'message', id: 'answer', content }],
  })
  await finish(talk)
  expect(toldToBrief()).toContain(`needs a look: Nobody counts the calls.; afterwards: ${content}`)
})

it('tells its initiative and the brief what the founder concluded when they ended one, and the brief a verdict', async () => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Open earlier' })
  const { id } = await save([measureOf({ label: 'Calls' })], { missionId: sessionId })
  const expectedRevision = (await read(id)).config.observation.revision
  const closingNote = 'We stop counting calls.'
  await at.founder.setObservationStatus({ ...own, id, expectedRevision, status: 'ended', closingNote })
  const { run } = await at.founder.getMission({ sessionId })
  expect((await claim(run!.id)).turn!.situation).toContain(closingNote)
  const summary = 'We open at ten again.'
  await at.founder.resolveMission({ sessionId, verdict: 'not_met', summary, requestId: 'resolved' })
  const { automations } = await at.founder.listAutomations(own)
  const brief = automations.find(({ config }) => config.name === 'Brief')!
  const writes = async () => {
    const { runId } = await at.founder.runAutomation({ ...own, id: brief.id })
    const { turn } = await claim(runId)
    await finish(runId)
    return turn!.situation
  }
  const told = await writes()
  expect(told).toMatch(new RegExp(`/observe/${id}\\), ended by the founder .*; closing note: ${closingNote}`))
  expect(told).toContain(`verdict: not met; the founder’s words: ${summary}`)
  expect(await writes()).not.toContain(closingNote)
})

describe('a check', () => {
  it('knows since when there is something to see, and what another one asked that still waits', async () => {
    const measures = [measureOf({ label: 'Calls' })]
    const { id } = await save(measures, { startedAt: '2026-03-06T00:00:00.000Z' })
    await at.founder.checkObservation({ ...own, id })
    const executionId = (await read(id)).currentRun!.id
    expect((await claim(executionId)).turn!.situation).toContain('2026-03-06')
    const question = 'Who takes the calls?'
    const asks = { kind: 'prompt', id: 'asked', asks: 'question', toolName: 'Ask' } as const
    await at.founder.reportRunnerTurn({
      executionId,
      entries: [{ ...asks, input: { questions: [{ question }] } }],
    })
    time = new Date('2026-03-17T09:00:00Z')
    beginDueChecks(at.services)
    const begun = () =>
      at.services.store.get<{ id: string }>(
        `SELECT id FROM runs WHERE status = 'Queued' AND id <> ?`,
        executionId,
      )
    await until(begun, 'the next check')
    expect((await claim(begun()!.id)).turn!.situation).toContain(question)
  })

  it('says what it found where its agent gives no reason to look', async () => {
    const measures = [measureOf({ label: 'Calls' })]
    const { id } = await save(measures)
    await check(id, measures)
    expect((await read(id)).latestCheck!.attention.reason).toBe('More boaters book')
  })

  it('reads the measures first, is judged by an agent, and is kept as it was', async () => {
    const { metricId } = await record([
      ['2026-02-26', 30],
      ['2026-03-04', 20],
      ['2026-03-09', 25],
      ['2026-03-10', 500],
    ])
    const measures = [
      measureOf({
        metricId,
        baseline: { kind: 'previous_period' },
        criterion: { kind: 'threshold', of: 'value', comparator: 'at_least', value: 40 },
      }),
      measureOf({ label: 'Calls', role: 'guardrail' }),
    ]
    const { id } = await save(measures)
    const { runId, turn } = await check(id, measures)
    expect(turn.situation).toContain('"value":45')
    expect(turn.tools.map(tool => tool.name)).toContain('report_check')
    expect(turn.situation).not.toContain('nothing of it since then')

    const record1 = await read(id)
    expect(record1).toMatchObject({
      currentRun: null,
      latestRun: { id: runId, status: 'Completed' },
      latestCheck: {
        kind: 'manual',
        overall: 'on_track',
        criteria: [{ measureId: measures[0]!.id, status: 'met' }],
        sourceErrors: [{ measureId: measures[1]!.id, message: 'This measure has no source yet.' }],
        attention: { reason: '' },
      },
      readings: [
        { state: 'improving', reading: { value: 45, comparison: { value: 30 } } },
        { sourceError: 'This measure has no source yet.' },
      ],
      // A week later, at the check time.
      nextCheckAt: '2026-03-17T09:00:00.000Z',
    })
    const [evidence] = record1.latestCheck!.findings[0]!.evidenceIds
    const snapshot = await at.founder.getInsightSnapshot({ ...own, snapshotId: evidence! })
    expect(snapshot.result.readings).toMatchObject([{ metricId, value: 45 }])
    expect((await at.founder.listAutomations(own)).automations.map(one => one.id)).not.toContain(id)

    // Whoever asks on another day hears no old reading as today's.
    await at.founder.sendObservationMessage({ ...own, id, runId, message: 'And now?' })
    const answer = await claim((await read(id)).currentRun!.id)
    expect(answer.turn!.situation).toContain('nothing of it since then')
  })

  it('compares amounts of money with a target in whole units', async () => {
    const { metricId } = await record([['2026-03-09', 1500.5]], { format: 'currency', currency: 'EUR' })
    const target = (value: number) =>
      measureOf({
        metricId,
        window: { kind: 'rolling', days: 1 },
        criterion: { kind: 'threshold', of: 'value', comparator: 'at_least', value },
      })
    const measures = [target(1500.5), target(1501)]
    const { id } = await save(measures)
    await check(id, measures)
    const { latestCheck, readings } = await read(id)
    expect(readings[0]?.reading?.value).toBe(150_050)
    expect(latestCheck?.criteria.map(one => one.status)).toEqual(['met', 'not_met'])
    expect(await at.founder.listLatestReadings(own)).toMatchObject([{ value: 1500.5, currency: 'EUR' }])
  })

  it('of one measure leaves the breached guardrail of another standing, everywhere', async () => {
    const { metricId } = await record([['2026-03-09', 25]])
    const target = (value: number) =>
      ({ kind: 'threshold', of: 'value', comparator: 'at_least', value }) as const
    const yesterday = { metricId, window: { kind: 'rolling', days: 1 } } as const
    const guardrail = measureOf({ ...yesterday, label: 'Refunds', role: 'guardrail', criterion: target(40) })
    const other = measureOf({ ...yesterday, label: 'Bookings', criterion: target(20) })
    const { id } = await save([guardrail, other])
    await check(id, [guardrail, other])
    await at.founder.checkObservation({ ...own, id, measureIds: [other.id] })
    const { currentRun } = await read(id)
    await claim(currentRun!.id)
    await use(currentRun!.id, 'report_check', found([other]))
    await finish(currentRun!.id)
    const standing = {
      latestCheck: {
        runId: currentRun!.id,
        overall: 'needs_attention',
        attention: { reason: 'Guardrail breached: Refunds' },
        criteria: [
          { measureId: guardrail.id, status: 'not_met' },
          { measureId: other.id, status: 'met' },
        ],
      },
    }
    expect(await read(id)).toMatchObject(standing)
    const { observations } = await at.founder.listObservations({ ...own, attention: true })
    expect(observations).toMatchObject([standing])
    // What the check itself found stays as it was.
    expect((await read(id)).checks.items[0]).toMatchObject({ overall: 'on_track', attention: { reason: '' } })
  })

  it('says that the source is unavailable once it gave nothing', async () => {
    const { metricId } = await record([['2026-03-09', 25]])
    const measures = [measureOf({ metricId })]
    const { id } = await save(measures)
    await check(id, measures)
    expect(await read(id)).toMatchObject({ sourceAvailable: true, readings: [{ state: 'improving' }] })
    at.services.store.write(() => at.services.store.run('DELETE FROM readings'))
    at.services.store.write(() => at.services.store.run('DELETE FROM metrics'))
    await record([['2026-03-09', 1]], { label: 'Another' })
    await check(id, measures)
    expect(await read(id)).toMatchObject({
      sourceAvailable: false,
      readings: [{ state: 'measurement_failed' }],
    })
  })

  it('reads a table, which has rows in place of a value', async () => {
    const late = {
      id: 'late',
      label: 'Late filters',
      format: 'records',
      columns: [{ key: 'pool', label: 'Pool' }],
    }
    const records = { rows: [['Spa']], nextCursor: null }
    const { url, token, close } = await startToolServer({
      tools: () => [
        { name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics: [late] } } },
      ],
      answer: async () => ({
        generatedAt: time.toISOString(),
        readings: [{ metricId: 'late', value: null, status: 'complete', records }],
      }),
    })
    await at.founder.saveCompanyMcpConnection({ workspaceId: at.workspace.id, url, token })
    const measures = [measureOf({ metricId: 'late' })]
    const { id } = await save(measures)
    expect((await check(id, measures)).turn.situation).toContain('[["Spa"]]')
    expect((await read(id)).latestCheck).toMatchObject({ overall: 'on_track', sourceErrors: [] })
    await close()
  })

  it('tells its agent days and times as the company counts them, what the metric is, and whom it is about', async () => {
    const { metricId } = await record([['2026-03-08', 25]])
    const measures = [measureOf({ metricId, window: { kind: 'rolling', days: 3 } })]
    const config = { ...observationOfMeasures(measures), timezone: 'Asia/Kolkata' }
    const { id } = await at.founder.saveObservation({ ...own, config })
    const { turn, told } = await check(id, measures)
    expect(told).toEqual({ nextCheckAt: expect.stringMatching(/T09:00:00\+05:30$/) })
    expect(turn.situation).toContain('[["2026-03-08",25]]')
    expect(turn.situation).toContain('Berths paid for')
    const paid = { ...measures[0]!, filters: { plan: 'paid' } }
    const filtered = { ...config, observation: { ...config.observation, measures: [paid] } }
    const { id: other } = await at.founder.saveObservation({ ...own, config: filtered })
    expect((await check(other, [paid])).turn.situation).toContain('plan: paid')
  })

  it('fails when its agent says nothing, and then needs the founder', async () => {
    const { id } = await save([measureOf()])
    expect(toldToBrief()).toMatch(
      new RegExp(`/observe/${id}\\), started; no check has found anything yet$`, 'm'),
    )
    await at.founder.checkObservation({ ...own, id })
    await expect(at.founder.checkObservation({ ...own, id })).rejects.toThrow(/still at its last run/)
    const { currentRun } = await read(id)
    await claim(currentRun!.id)
    await finish(currentRun!.id)
    const { observations } = await at.founder.listObservations({ ...own, attention: true })
    expect(observations).toMatchObject([
      {
        id,
        latestCheck: null,
        latestRun: { status: 'Failed', errorMessage: expect.stringMatching(/without saying/) },
      },
    ])
    expect(toldToBrief()).toMatch(/the latest check failed: .*without saying/)
  })

  it.each([
    [
      'a measure that was not read',
      (own: string) => [own, 'f3f1c2a4-0000-4000-8000-000000000000'],
      /not found/,
    ],
    ['too few measures', () => [], /Say what you found for Bookings/],
  ])('refuses a finding for %s', async (_, ids, message) => {
    const measures = [measureOf()]
    const { id } = await save(measures)
    await at.founder.checkObservation({ ...own, id })
    const { currentRun } = await read(id)
    await claim(currentRun!.id)
    const findings = ids(measures[0]!.id).map(measureId => ({ measureId, state: 'mixed', explanation: '' }))
    await expect(use(currentRun!.id, 'report_check', found([], { findings }))).rejects.toThrow(message)
  })

  it('of other dates changes nothing that follows', async () => {
    const { metricId } = await record([['2026-01-05', 7]])
    const measures = [measureOf({ metricId })]
    const { id } = await save(measures)
    await check(id, measures)
    const before = await read(id)
    time = new Date('2026-03-11T12:00:00Z')
    const period = { start: '2026-01-01T00:00:00Z', end: '2026-02-01T00:00:00Z', timezone: 'UTC' }
    await at.founder.checkObservation({ ...own, id, period })
    const { currentRun } = await read(id)
    await claim(currentRun!.id)
    await use(currentRun!.id, 'report_check', found(measures, { attentionReason: 'January was quiet.' }))
    await finish(currentRun!.id)
    const after = await read(id)
    expect(after.checks.items).toMatchObject([{ kind: 'exploratory' }, { kind: 'manual' }])
    expect(after.latestCheck).toEqual(before.latestCheck)
    expect(after.nextCheckAt).toBe(before.nextCheckAt)
  })

  it('is talked about afterwards, from what was saved', async () => {
    const measures = [measureOf()]
    const { id } = await save(measures)
    const { runId } = await check(id, measures)
    await at.founder.sendObservationMessage({ ...own, id, runId, message: 'Why?' })
    const { runs } = await read(id)
    expect(runs.map(run => run.transcript.messages.map(said => said.text))).toEqual([[], ['Why?']])
    expect(runs.map(({ about }) => about)).toEqual([undefined, runId])
    const { turn } = await claim(runs[1]!.id)
    expect(turn?.situation).toContain('This measure has no source yet.')
    await expect(use(runs[1]!.id, 'report_check', found(measures))).rejects.toThrow(/only a check/)
    await finish(runs[1]!.id)
    expect((await read(id)).latestRun?.status).toBe('Completed')
  })

  it('answers a question that broke off with the next message, as its error says', async () => {
    const measures = [measureOf()]
    const { id } = await save(measures)
    const { runId } = await check(id, measures)
    const ask = async (message: string) => {
      await at.founder.sendObservationMessage({ ...own, id, runId, message })
      const executionId = (await read(id)).currentRun!.id
      return { executionId, ...(await claim(executionId)) }
    }
    const { executionId } = await ask('Why?')
    const outcome = { kind: 'failed', message: 'It stopped.' } as const
    await at.founder.answerRunnerWork({ executionId, outcome })
    expect((await read(id)).latestRun!.errorMessage).toBe('It stopped. Send a message to go on.')
    const { turn } = await ask('Go on.')
    expect(turn!.messages.map(({ content }) => content)).toEqual(['Why?', 'Go on.'])
  })
})

it('sends what was said beside the latest checks, and the rest with the pages before', async () => {
  const measures = [measureOf()]
  const { id } = await save(measures)
  const runIds: string[] = []
  for (let number = 0; number < 45; number++) {
    runIds.push((await check(id, measures)).runId)
    time = new Date(time.getTime() + 60_000)
  }
  // Of the oldest check, but said last.
  await at.founder.sendObservationMessage({ ...own, id, runId: runIds[0]!, message: 'Why?' })
  const first = await read(id)
  const idsOf = ({ runs }: { runs: { id: string }[] }) => runs.map(run => run.id)
  expect(idsOf(first)).toEqual([...runIds.slice(-20), first.latestRun!.id])
  const second = await at.founder.getObservation({ ...own, id, cursor: first.checks.nextCursor })
  expect(idsOf(second)).toEqual(runIds.slice(5, 25))
  const last = await at.founder.getObservation({ ...own, id, cursor: second.checks.nextCursor })
  expect(idsOf(last)).toEqual(runIds.slice(0, 5))
})

describe('the schedule', () => {
  const dueAt = async (id: string, moment: string) => {
    time = new Date(moment)
    beginDueChecks(at.services)
    beginDueChecks(at.services)
    await until(async () => (await read(id)).nextCheckAt! > moment, 'the next check to be set')
    return (await read(id)).currentRun
  }

  it('reads each measure by its own interval, which the agent may change with a reason', async () => {
    const daily = measureOf({ label: 'Daily', cadence: { everyDays: 1, mode: 'manual' } })
    const weekly = measureOf({ label: 'Weekly' })
    const { id } = await save([daily, weekly])
    expect((await read(id)).nextCheckAt).toBe('2026-03-11T09:00:00.000Z')

    const first = await dueAt(id, '2026-03-11T09:00:01.000Z')
    await claim(first!.id)
    const sooner = { nextCheckInDays: 3, cadenceReason: 'It moves fast.' }
    const findings = [daily, weekly].map(({ id }) => ({
      measureId: id,
      state: 'mixed',
      explanation: '',
      ...sooner,
    }))
    const unexplained = findings.map(({ cadenceReason: _, ...one }) => one)
    await expect(use(first!.id, 'report_check', found([], { findings: unexplained }))).rejects.toThrow(
      'cadenceReason',
    )
    const told = await use(first!.id, 'report_check', found([], { findings }))
    await finish(first!.id)
    const { latestCheck, nextCheckAt } = await read(id)
    expect(told).toEqual({ nextCheckAt })
    expect(latestCheck?.appliedCadences).toEqual([
      { measureId: weekly.id, everyDays: 3, reason: 'It moves fast.' },
    ])
    expect(nextCheckAt).toBe('2026-03-12T09:00:00.000Z')

    const second = await dueAt(id, '2026-03-12T09:00:01.000Z')
    // What isn’t read today still belongs to the question.
    expect((await claim(second!.id)).turn!.situation).toContain('- Weekly (outcome): 2026-03-11, mixed')
    await expect(use(second!.id, 'report_check', found([daily, weekly]))).rejects.toThrow(/not found/)
    // The interval that holds already needs no reason.
    const same = { measureId: daily.id, state: 'mixed', explanation: '', nextCheckInDays: 1 }
    await use(second!.id, 'report_check', found([], { findings: [same] }))
  })

  const atLeast = (value: number) =>
    ({ kind: 'threshold', of: 'value', comparator: 'at_least', value }) as const

  it.each([
    [
      'week’s total',
      'total',
      7,
      ['2026-03-01', '2026-03-08'],
      ['2026-03-12', '2026-03-18', '2026-03-21'],
      'met',
    ],
    // A month's sum says nothing of a target for a week.
    [
      'month’s total',
      'total',
      28,
      ['2026-01-31', '2026-02-28'],
      ['2026-03-12', '2026-04-05', '2026-04-15'],
      'unresolved',
    ],
    [
      'count of a month’s end',
      'snapshot',
      1,
      ['2026-01-31', '2026-02-28'],
      ['2026-03-12', '2026-04-05', '2026-04-15'],
      'met',
    ],
    ['first count', 'snapshot', 1, ['2026-02-28'], ['2026-03-12', '2026-04-05', '2026-04-20'], 'met'],
    [
      'count of a month’s end, also when somebody counts anew the next day,',
      'snapshot',
      1,
      ['2026-01-31', '2026-02-28', '2026-03-01'],
      ['2026-03-12', '2026-04-05', '2026-04-15'],
      'met',
    ],
    [
      'count of every hour',
      'snapshot',
      1,
      ['2026-03-07', '2026-03-08', ...Array<string>(12).fill('2026-03-09')],
      ['2026-03-11', '2026-03-13', '2026-03-17'],
      'met',
    ],
  ] as const)(
    'lets the latest %s stand until the next one is due',
    async (_, aggregation, days, known, checks, status) => {
      const { metricId } = await record(
        known.map(day => [day, 40]),
        { aggregation },
        days,
      )
      const measures = [measureOf({ metricId, criterion: atLeast(40) })]
      const { id } = await save(measures)
      const stands = async (day: string) => {
        time = new Date(`${day}T09:00:00Z`)
        await check(id, measures)
        const { latestCheck, readings } = await read(id)
        return [
          latestCheck!.sourceErrors.length,
          readings[0]!.reading!.value,
          latestCheck!.criteria[0]!.status,
        ]
      }
      expect(await stands(checks[0])).toEqual([0, 40, status])
      expect(await stands(checks[1])).toEqual([0, 40, status])
      expect(await stands(checks[2])).toEqual([1, null, 'unresolved'])
    },
  )

  it.each([
    ['what the founder counted today', 'snapshot', 9],
    ['no total of a day that isn’t over', 'total', 6],
  ])('reads %s', async (_, aggregation, value) => {
    const counted: [string, number][] = [
      ['2026-03-09', 6],
      ['2026-03-10', 9],
    ]
    const { metricId } = await record(counted, { aggregation })
    const measures = [measureOf({ metricId })]
    const { id } = await save(measures)
    await check(id, measures)
    expect((await read(id)).readings[0]!.reading!.value).toBe(value)
  })

  it.each([
    ['yesterday', '2026-03-11'],
    ['the weekend', '2026-03-13'],
  ])('settles a week’s target before an agent has recorded %s', async (_, today) => {
    const { metricId } = await record(Array.from({ length: 9 }, (_, at) => [`2026-03-0${at + 1}`, 10]))
    time = new Date(`${today}T09:05:00Z`)
    const measures = [measureOf({ metricId, criterion: atLeast(70) })]
    const { id } = await save(measures)
    await check(id, measures)
    expect((await read(id)).latestCheck!.criteria[0]!.status).toBe('met')
  })

  it('begins with the launch, and judges nothing before', async () => {
    const { id } = await save([measureOf({ window: { kind: 'since_start' } })], {
      startedAt: '2026-03-20T00:00:00.000Z',
    })
    expect((await read(id)).nextCheckAt).toBe('2026-03-20T09:00:00.000Z')
    await expect(at.founder.checkObservation({ ...own, id })).rejects.toThrow('starts on Mar 20, 2026')
    expect(await dueAt(id, '2026-03-20T09:00:01.000Z')).not.toBeNull()
  })

  it('reads anew, and only once, what the laptop was closed on', async () => {
    const { id } = await save([measureOf({ cadence: { everyDays: 1, mode: 'manual' } })])
    const outcome = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
    for (const [moment, next] of [
      ['2026-03-11T09:00:01.000Z', '2026-03-11T09:00:01.000Z'],
      ['2026-03-11T18:00:00.000Z', '2026-03-12T09:00:00.000Z'],
    ] as const) {
      const run = await dueAt(id, moment)
      await claim(run!.id)
      await at.founder.answerRunnerWork({ executionId: run!.id, outcome })
      expect((await read(id)).nextCheckAt).toBe(next)
      expect(toldToBrief().includes('the latest check failed')).toBe(next > moment)
    }
  })

  it('begins the founder’s own check anew that the laptop was closed on, whatever is due', async () => {
    const measures = [measureOf()]
    const { id } = await save(measures)
    await check(id, measures)
    await at.founder.checkObservation({ ...own, id })
    const { currentRun } = await read(id)
    await claim(currentRun!.id)
    const outcome = { kind: 'failed', message: 'Closed.', reason: 'device-gone' } as const
    await at.founder.answerRunnerWork({ executionId: currentRun!.id, outcome })
    const again = await dueAt(id, '2026-03-10T18:00:00.000Z')
    await claim(again!.id)
    await use(again!.id, 'report_check', found(measures))
    await finish(again!.id)
    expect(await dueAt(id, (await read(id)).nextCheckAt!)).not.toBeNull()
  })

  it('judges the numbers of the day, though the window was closed since an earlier one', async () => {
    const counted = (day: string, value: number) => record([[day, value]], { aggregation: 'snapshot' })
    const { metricId } = await counted('2026-03-09', 40)
    const measures = [
      measureOf({ metricId, criterion: atLeast(40), cadence: { everyDays: 1, mode: 'manual' } }),
    ]
    const { id } = await save(measures)
    const saturday = await dueAt(id, '2026-03-14T09:00:01.000Z')
    await counted('2026-03-13', 0)
    const monday = await dueAt(id, '2026-03-16T09:00:01.000Z')
    expect(monday!.id).toBe(saturday!.id)
    await claim(monday!.id)
    await use(monday!.id, 'report_check', found(measures))
    expect((await read(id)).latestCheck!.criteria[0]!.status).toBe('not_met')
  })

  it('waits for a source that is only just out of reach, as after a sleep', async () => {
    const signups = {
      id: 'signups',
      label: 'Signups',
      format: 'count',
      aggregation: 'total',
      goodDirection: 'up',
    }
    const readings = [{ metricId: 'signups', value: 42, status: 'complete' }]
    const desk = await startToolServer({
      tools: () => [
        { name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics: [signups] } } },
      ],
      answer: async () => ({ generatedAt: time.toISOString(), readings }),
    })
    const { url, token } = desk
    await at.founder.saveCompanyMcpConnection({ workspaceId: at.workspace.id, url, token })
    const { id } = await save([measureOf({ metricId: 'signups' })])
    desk.faults.push({ on: 'POST', does: 'dropped' })
    time = new Date('2026-03-11T09:00:01Z')
    const isDue = () => at.services.store.get('SELECT 1 FROM automations WHERE id = ? AND owes_run = 1', id)
    beginDueChecks(at.services)
    await until(isDue)
    expect((await read(id)).currentRun).toBeNull()

    desk.faults.splice(0)
    const run = await dueAt(id, '2026-03-11T09:15:02.000Z')
    const check = at.services.store.get<{ readings: string }>(
      'SELECT readings FROM observation_checks WHERE run_id = ?',
      run!.id,
    )
    expect(JSON.parse(check!.readings)).toMatchObject([{ reading: { value: 42 } }])
    await desk.close()
  })

  it('is not silenced by a clock that ran ahead', async () => {
    const measures = [measureOf()]
    const { id } = await save(measures)
    time = new Date('2027-03-10T12:00:00Z')
    await check(id, measures)
    expect((await read(id)).nextCheckAt! > '2027').toBe(true)
    time = new Date('2026-03-10T12:00:00Z')
    beginDueChecks(at.services)
    expect((await read(id)).nextCheckAt).toBe('2026-03-11T09:00:00.000Z')
    expect(await dueAt(id, '2026-03-11T09:00:01.000Z')).not.toBeNull()
  })

  it('stands still while paused, reads once when asked, and ends for good', async () => {
    const measures = [measureOf()]
    const { id } = await save(measures)
    const revision = async () => (await read(id)).config.observation.revision
    const pause = { ...own, id, expectedRevision: await revision(), status: 'paused' as const }
    // Its answer gets lost, and it is asked again.
    for (const _ of ['asked', 'again']) await at.founder.setObservationStatus(pause)
    await check(id, measures)
    expect(await read(id)).toMatchObject({ nextCheckAt: null, config: { observation: { status: 'paused' } } })
    await expect(
      at.founder.setObservationStatus({ ...own, id, expectedRevision: 1, status: 'active' }),
    ).rejects.toThrow(/^This changed/)
    await at.founder.checkObservation({ ...own, id })
    await at.founder.setObservationStatus({
      ...own,
      id,
      expectedRevision: await revision(),
      status: 'ended',
      closingNote: 'It works.',
    })
    const ended = await read(id)
    expect(ended).toMatchObject({
      currentRun: null,
      latestRun: { status: 'Stopped' },
      config: { observation: { status: 'ended', closingNote: 'It works.' } },
    })
    const again = { ...own, id, expectedRevision: await revision(), config: ended.config }
    await expect(at.founder.saveObservation(again)).rejects.toThrow(/has ended/)
  })
})

it('asks for a decision from its day on, until the initiative has its verdict', async () => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Open earlier' })
  const { id } = await save([measureOf()], { missionId: sessionId, decideBy: '2026-03-11' })
  const attention = async () =>
    (await at.founder.listObservations({ ...own, attention: true })).observations.map(one => one.id)
  expect(await attention()).toEqual([])
  time = new Date('2026-03-11T12:00:00Z')
  expect(await attention()).toEqual([id])
  expect(toldToBrief()).toContain('wanted to decide by 2026-03-11')
  await at.founder.resolveMission({ sessionId, verdict: 'met', summary: 'It works.' })
  expect(await attention()).toEqual([])
  expect(toldToBrief()).not.toContain('wanted to decide')
  // Its checks go on, and remind nobody of a decision that was made.
  await at.founder.checkObservation({ ...own, id })
  const { situation } = (await claim((await read(id)).currentRun!.id)).turn!
  expect(situation).not.toContain('wants to decide')
  expect(situation).toContain('the founder’s words: It works.')
  await at.founder.stopObservationCheck({ ...own, id })
  // It is taken up again, and wants another one.
  await at.founder.steerMission({ sessionId, content: 'Does it last?' })
  expect(await attention()).toEqual([id])
  const { run } = await at.founder.getMission({ sessionId })
  expect((await claim(run!.id)).turn!.situation).toContain('verdict: met; the founder’s words: It works.')
})

describe('a saved baseline', () => {
  const week = Array.from({ length: 9 }, (_, day): [string, number] => [`2026-03-0${day + 1}`, 10])
  const since = (from: string) =>
    ({ window: { kind: 'since_start' }, startedAt: `${from}T00:00:00Z` }) as const

  it.each([
    ['as many days', since('2026-03-03'), {}, 'complete', undefined],
    ['more days', since('2026-03-01'), {}, 'partial', 'A sum of 9 days can’t be compared with one of 7.'],
    [
      'some customers only',
      since('2026-03-03'),
      { plan: 'paid' },
      'partial',
      'The saved measurement is of everyone.',
    ],
  ] as const)(
    'is compared with %s as far as that says something',
    async (_, { window, startedAt }, filters, status, note) => {
      const { metricId } = await record(week)
      const period = { start: '2026-03-01T00:00:00Z', end: '2026-03-08T00:00:00Z', timezone: 'UTC' }
      const query = { metricIds: [metricId], period }
      const { id: snapshotId } = await at.founder.refreshInsights({ ...own, query, group: 'All' })
      const measure = measureOf({ metricId, filters, window, baseline: { kind: 'saved', snapshotId } })
      const { id } = await save([measure], { startedAt })
      await check(id, [measure])
      const [read1] = (await read(id)).readings
      expect(read1?.reading?.comparison).toMatchObject({ value: 70, status, ...(note && { note }) })
    },
  )
})

it('belongs to the initiative whose agent prepared it, and starts when the founder says so', async () => {
  const { metricId, missionId, runId } = await record([['2026-03-09', 25]])
  const plan = (question: string, ...labels: string[]) =>
    use(runId, 'plan_observation', {
      name: 'Bookings after the release',
      question,
      startsOn: '2026-03-09',
      measures: [...labels, 'Paid bookings'].map(label => ({ label, role: 'outcome', metricId })),
    }) as Promise<{ observationId: string }>
  const { observationId: id } = await plan('Did it hlep?')
  const measureId = (await read(id)).config.observation.measures[0]!.id
  // What it prepares better is no second one.
  expect(await plan('Did it help?', 'Guests')).toEqual({ observationId: id })
  const setup = async () => (await at.founder.getMission({ sessionId: missionId })).setup
  expect(await setup()).toMatchObject([{ id, kind: 'observation', status: 'planned' }])
  const { config, mission, nextCheckAt } = await read(id)
  expect([mission?.id, nextCheckAt]).toEqual([missionId, null])
  expect(config.observation.measures).toMatchObject([{ label: 'Guests' }, { id: measureId }])
  await expect(at.founder.checkObservation({ ...own, id })).rejects.toThrow(/hasn’t started/)
  const observation = { ...config.observation, status: 'active' as const }
  const started = { ...config, observation, ours: 'kept' }
  const start = (expectedRevision: number) =>
    at.founder.saveObservation({ ...own, id, expectedRevision, config: started })
  // Opened before it was prepared better.
  await expect(start(1)).rejects.toThrow('changed since you opened it')
  await start(2)
  expect(await setup()).toMatchObject([{ status: 'active' }])
  expect((await read(id)).config).toMatchObject({
    ours: 'kept',
    observation: { revision: 3, startedAt: '2026-03-09T00:00:00.000Z' },
  })
  await expect(plan('Did it help much?')).rejects.toThrow('the founder changes it under Observe')
})

it('starts on the day on which the founder opens what was planned without one', async () => {
  const day = async (id: string) => (await read(id)).config.observation.startedAt
  const planned = { status: 'planned' as const, startedAt: null }
  const { id } = await save([measureOf({ label: 'Calls' })], planned)
  expect(await day(id)).toBe('2026-03-10T00:00:00.000Z')
  // Also where they only change it before.
  const { config } = await read(id)
  await at.founder.saveObservation({
    ...own,
    id,
    expectedRevision: 1,
    config: { ...config, name: 'More calls' },
  })
  time = new Date('2026-03-12T09:00:00Z')
  expect(await day(id)).toBe('2026-03-12T00:00:00.000Z')
})
