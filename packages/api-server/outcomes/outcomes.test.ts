import type { CriterionStatus, Measure } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { measureOf, observationOfMeasures } from '../testing/observation-config.ts'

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

const target = (role: Measure['role'], status: CriterionStatus) =>
  measureOf({
    role,
    metricId: status === 'unresolved' ? null : metricId,
    criterion: {
      kind: 'threshold',
      of: 'value',
      comparator: 'at_least',
      value: status === 'met' ? 10 : 11,
    },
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
  const { id } = await at.founder.saveObservation({
    ...own,
    config: observationOfMeasures(measures, { missionId: sessionId }),
  })
  if (measures.length) {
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
  }
  const outcome = await at.founder.resolveMission({ sessionId, verdict: chosen, summary: 'It is over.' })
  expect(outcome).toEqual({ verdict, overrode: verdict !== chosen })
  // What the initiative was meant to reach isn't what was said of it in the end.
  expect((await at.founder.getMission({ sessionId }))?.outcome).toBeNull()
  const [listed] = await at.founder.listOutcomes({ ...own, days: 14 })
  expect(listed).toMatchObject({ title, verdict, overridden: verdict === chosen ? null : chosen })
})
