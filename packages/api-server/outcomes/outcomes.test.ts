import type { CriterionStatus, Measure } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { METRICS } from '../integrations/tool-server/metric-tools.ts'
import { agreeOnPlan } from '../sample/agree-on-plan.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { measureOf, observationOfMeasures } from '../testing/observation-config.ts'
import { startToolServer } from '../testing/tool-server.ts'

let at: FounderAtWork
let own: { workspaceSlug: string }
let metricId: string
beforeAll(async () => {
  at = await founderAtWork()
  own = { workspaceSlug: at.workspaceSlug }
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Count' })
  const yesterday = new Date(Date.now() - 86_400_000).toISOString()
  const metric = {
    label: 'Bookings',
    description: '',
    format: 'count',
    aggregation: 'snapshot',
    goodDirection: 'up',
  }
  const [made] = (await at.agent.reports(
    sessionId,
    calls('record_reading', { metric, value: 10, observedAt: yesterday, source: 'Books' }),
  )) as [{ metricId: string }]
  metricId = made.metricId
})
afterAll(() => at.close())

const atLeast = (value: number): Measure['criterion'] => ({
  kind: 'threshold',
  of: 'value',
  comparator: 'at_least',
  value,
})
const target = (role: Measure['role'], status: CriterionStatus) =>
  measureOf({
    role,
    metricId: status === 'unresolved' ? null : metricId,
    criterion: atLeast(status === 'met' ? 10 : 11),
  })

it.each([
  ['nothing measured', [], 'met', 'met'],
  ['a target reached', [['outcome', 'met']], 'not_met', 'met'],
  [
    'a target missed',
    [
      ['outcome', 'met'],
      ['outcome', 'not_met'],
    ],
    'met',
    'not_met',
  ],
  [
    'a target unresolved',
    [
      ['outcome', 'met'],
      ['outcome', 'unresolved'],
    ],
    'inconclusive',
    'inconclusive',
  ],
  [
    'a guardrail breached',
    [
      ['outcome', 'met'],
      ['guardrail', 'not_met'],
    ],
    'not_met',
    'not_met',
  ],
  ['only a supporting measure', [['supporting', 'not_met']], 'met', 'met'],
] as const)('weighs the verdict against %s', async (title, targets, chosen, verdict) => {
  const measures = targets.map(([role, status]) => target(role, status))
  const { sessionId } = await at.founder.startMission({ ...own, objective: title })
  await observed(sessionId, measures)
  const outcome = await at.founder.resolveMission({ sessionId, verdict: chosen, summary: 'It is over.' })
  expect(outcome).toEqual({ verdict, overrode: verdict !== chosen })
  // What the initiative was meant to reach isn't what was said of it in the end.
  expect((await at.founder.getMission({ sessionId }))?.outcome).toBeNull()
  const [listed] = await at.founder.listOutcomes({ ...own, days: 14 })
  expect(listed).toMatchObject({ title, verdict, overridden: verdict === chosen ? null : chosen })
})

/** An observation of the initiative, with the measures read and judged once. */
async function observed(missionId: string, measures: Measure[]) {
  const config = observationOfMeasures(measures, { missionId })
  const { id } = await at.founder.saveObservation({ ...own, config })
  if (!measures.length) return id
  await at.founder.checkObservation({ ...own, id })
  const { currentRun } = await at.founder.getObservation({ ...own, id })
  const room = at.services.store.get<{ id: string }>(
    'SELECT conversation_id AS id FROM runs WHERE id = ?',
    currentRun!.id,
  )!.id
  const findings = measures.map(one => ({ measureId: one.id, state: 'mixed', explanation: '' }))
  await at.agent.reports(
    room,
    calls('report_check', { overall: 'mixed', headline: '', summary: '', findings }),
  )
  await at.agent.ends(room)
  return id
}

/** Saves the one measure otherwise. */
async function change(id: string, fields: Partial<Measure>) {
  const { config } = await at.founder.getObservation({ ...own, id })
  const { observation } = config
  const measures = observation.measures.map(measure => ({ ...measure, ...fields }))
  const changed = { ...config, observation: { ...observation, measures } }
  await at.founder.saveObservation({ ...own, id, expectedRevision: observation.revision, config: changed })
}
const agree = (missionId: string, target: string, onlyReworded: 'target'[] = []) =>
  agreeOnPlan(at, missionId, {
    title: target,
    content: 'So.',
    target,
    closeCondition: 'By May',
    onlyReworded,
  })

it.each<[string, (id: string, missionId: string) => Promise<unknown>]>([
  [
    'an observation that ended',
    id => at.founder.setObservationStatus({ ...own, id, expectedRevision: 1, status: 'ended' }),
  ],
  ['a measure that ended', id => change(id, { status: 'ended' })],
  ['a metric that another one replaced', id => change(id, { metricId: 'other' })],
  ['a promise that another plan replaced', (_, missionId) => agree(missionId, 'Twenty bookings')],
])('lets %s decide no verdict', async (title, happens) => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: title })
  await agree(sessionId, 'Ten bookings')
  const id = await observed(sessionId, [target('outcome', 'not_met')])
  await happens(id, sessionId)
  const outcome = await at.founder.resolveMission({ sessionId, verdict: 'met', summary: 'It is over.' })
  expect(outcome).toEqual({ verdict: 'met', overrode: false })
})

it.each([
  ['yesterday', 1],
  ['today', 0],
])(
  'leaves the verdict to the founder where the numbers of %s say otherwise than the check',
  async (when, ago) => {
    const { sessionId } = await at.founder.startMission({ ...own, objective: 'Win members' })
    const members = {
      label: `Members ${when}`,
      description: '',
      format: 'count',
      aggregation: 'snapshot',
      goodDirection: 'up',
    }
    const count = async (value: number, daysAgo: number) => {
      const observedAt = new Date(Date.now() - daysAgo * 86_400_000).toISOString()
      const reading = { metric: members, value, observedAt }
      const [kept] = await at.agent.reports(
        sessionId,
        calls('record_reading', { ...reading, source: 'Members' }),
      )
      return (kept as { metricId: string }).metricId
    }
    const metricId = await count(80, 1)
    await observed(sessionId, [{ ...target('outcome', 'met'), metricId, criterion: atLeast(100) }])
    await count(120, ago)
    const outcome = await at.founder.resolveMission({ sessionId, verdict: 'met', summary: 'We are 120.' })
    expect(outcome).toEqual({ verdict: 'met', overrode: false })
  },
)

it('asks a source only where it could overrule the founder, and lets the founder’s word hold without an answer', async () => {
  let asked = 0
  let answers = true
  const metrics = [{ id: 'visits', label: 'Visits', format: 'count' }]
  const desk = await startToolServer({
    tools: () => [{ name: 'read', inputSchema: { type: 'object' }, _meta: { [METRICS]: { metrics } } }],
    async answer() {
      asked++
      return answers ? { readings: [{ metricId: 'visits', value: 80, status: 'complete' }] } : 'Away'
    },
  })
  try {
    const { url, token } = desk
    await at.founder.saveCompanyMcpConnection({ workspaceId: at.workspace.id, url, token })
    const closing = async (verdict: 'met' | 'not_met') => {
      const { sessionId } = await at.founder.startMission({ ...own, objective: 'Win visitors' })
      answers = true
      await observed(sessionId, [
        { ...target('outcome', 'met'), metricId: 'visits', criterion: atLeast(100) },
      ])
      answers = false
      const before = asked
      const outcome = await at.founder.resolveMission({ sessionId, verdict, summary: 'So it is.' })
      return [outcome, asked - before]
    }
    // Once for Home, and once for Metrics, where agents had put numbers on record.
    await expect.poll(() => asked).toBe(2)
    expect(await closing('not_met')).toEqual([{ verdict: 'not_met', overrode: false }, 0])
    expect(await closing('met')).toEqual([{ verdict: 'met', overrode: false }, 1])
  } finally {
    await desk.close()
  }
})

it('lets a measure decide that was set for the same promise in other words', async () => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Reworded' })
  await agree(sessionId, 'Ten bookings')
  await observed(sessionId, [target('outcome', 'not_met')])
  await agree(sessionId, 'Ten bookings.', ['target'])
  await agree(sessionId, 'At least ten bookings.', ['target'])
  const outcome = await at.founder.resolveMission({ sessionId, verdict: 'met', summary: 'It is over.' })
  expect(outcome).toEqual({ verdict: 'not_met', overrode: true })
})

it('lets a week of which three days are known decide no verdict', async () => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Sell more' })
  const metric = {
    label: 'Orders',
    description: '',
    format: 'count',
    aggregation: 'total',
    goodDirection: 'up',
  }
  const days = [1, 2, 3].map(ago => new Date(Date.now() - ago * 86_400_000).toISOString())
  const [orders] = (await at.agent.reports(
    sessionId,
    ...days.map(observedAt => calls('record_reading', { metric, value: 40, observedAt, source: 'Till' })),
  )) as [{ metricId: string }]
  await observed(sessionId, [
    { ...target('outcome', 'not_met'), metricId: orders.metricId, criterion: atLeast(200) },
  ])
  const verdict = { sessionId, verdict: 'inconclusive' as const, summary: 'Too early.' }
  expect(await at.founder.resolveMission(verdict)).toEqual({ verdict: 'inconclusive', overrode: false })
})
