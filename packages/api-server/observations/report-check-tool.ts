import { FINDING_STATES } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { AutomationRow } from '../automations/automation.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notify } from '../notifications/notify.ts'
import { notFound, Refusal } from '../refusal.ts'
import { madeId } from '../store/record-id.ts'
import { byClock } from '../text.ts'
import { reasonToLook } from './attention.ts'
import { criterionStatus } from './criteria.ts'
import { setNextCheck } from './next-check.ts'
import { type CheckRow, observationOf, readingsOf, touchObservation } from './observation.ts'
import type { MeasureFinding, ObservationCheck, ObservationConfig, ObservationReading } from './records.ts'

const state = z.enum(FINDING_STATES)
const words = (most: number) => z.string().trim().max(most)

const finding = z.object({
  measureId: madeId,
  state,
  takeaway: words(300).optional().describe('One short sentence that stands alone.'),
  explanation: words(4000).describe('What the reading shows, and what speaks against it.'),
  nextCheckInDays: z
    .int()
    .min(1)
    .max(365)
    .optional()
    .describe('For the next check alone, in place of the founder’s interval.'),
  cadenceReason: words(500).optional().describe('Why that interval.'),
})

const report = z.object({
  overall: state,
  headline: words(200).describe('The finding in one line.'),
  summary: words(12_000).describe('Markdown: what it means for the question, with the numbers.'),
  nextAction: words(300).optional().describe('What the founder could do next, if anything.'),
  notes: words(2000).optional(),
  attentionReason: words(300)
    .optional()
    .describe('Only when the founder should look now: why, in one sentence.'),
  findings: z.array(finding).max(50),
})

const ROW = 'SELECT * FROM automations WHERE id = ?'

export const reportCheck = agentTool({
  name: 'report_check',
  description:
    'Save what this check found: once, for all measures that were read. A check that is not reported counts as failed.',
  input: report,
  run({ services: { store }, touch, run }, input) {
    const check = store.get<CheckRow>('SELECT * FROM observation_checks WHERE run_id = ?', run.id)
    if (!check)
      throw new Refusal('PRECONDITION_FAILED', 'This turn answers the founder; only a check is reported.')
    if (check.record) throw new Refusal('CONFLICT', 'This check has been reported.')
    const config = JSON.parse(check.definition) as ObservationConfig
    const record = recordOf(check, config, store.now(), input)
    store.run(
      'UPDATE observation_checks SET record = ? WHERE run_id = ?',
      JSON.stringify({ ...record, attention: { reason: reasonToLook(record) } }),
      run.id,
    )
    const row = store.get<AutomationRow>(ROW, check.automation_id)!
    if (check.kind !== 'exploratory') setNextCheck(store, row.id)
    touchObservation(store, touch, row)
    const { notifications } = observationOf(row).observation
    const reason = reasonToLook(record)
    if (
      notifications === 'every_check' ||
      (notifications === 'important' && reason && check.kind !== 'exploratory')
    )
      notify(store, touch, run.workspace_id, {
        kind: 'run_finished',
        title: config.name,
        body: reason || record.headline || record.summary,
        route: `/observe/${row.id}?check=${run.id}`,
      })
    // The founder may have set the interval, and other measures their own: this is what can be promised.
    return { nextCheckAt: byClock(store.get<AutomationRow>(ROW, row.id)!.next_run_at, config.timezone) }
  },
})

function recordOf(
  check: CheckRow,
  config: ObservationConfig,
  now: Date,
  { overall, attentionReason, findings, ...said }: z.output<typeof report>,
): ObservationCheck {
  const readings = readingsOf(check)
  const readingOf = (measureId: string) => readings.find(reading => reading.measureId === measureId)
  const measures = config.observation.measures.filter(measure => readingOf(measure.id))
  const unread = findings.find(one => !readingOf(one.measureId))
  if (unread) throw notFound(`measure ${unread.measureId} in this check`)
  const missing = measures.filter(measure => !findings.some(one => one.measureId === measure.id))
  if (missing.length)
    throw new Refusal(
      'BAD_REQUEST',
      `Say what you found for ${missing.map(one => one.label).join(', ')} too.`,
    )
  const cadenceOf = (measureId: string) =>
    measures.find(({ id }) => id === measureId)!.cadence ?? config.observation.cadence
  const unexplained = findings.find(
    ({ measureId, nextCheckInDays: days, cadenceReason }) =>
      days && !cadenceReason && days !== cadenceOf(measureId).everyDays,
  )
  if (unexplained)
    throw new Refusal('BAD_REQUEST', 'Another nextCheckInDays needs its cadenceReason, or leave it out.')
  const failed = readings.filter(reading => reading.sourceError !== undefined)
  return {
    runId: check.run_id,
    kind: check.kind,
    checkedAt: now.toISOString(),
    revision: config.observation.revision,
    definition: config,
    overall: failed.length === readings.length ? 'measurement_failed' : overall,
    ...said,
    attention: { reason: attentionReason ?? '' },
    findings: findings.map(one => findingOf(one, readingOf(one.measureId)!)),
    criteria: measures
      .filter(measure => measure.criterion.kind !== 'none')
      .map(measure => ({ measureId: measure.id, status: criterionStatus(measure, readingOf(measure.id)) })),
    sourceErrors: failed.map(({ measureId, sourceError }) => ({ measureId, message: sourceError! })),
    appliedCadences: findings.flatMap(({ measureId, nextCheckInDays, cadenceReason }) => {
      const isAdaptive = cadenceOf(measureId).mode === 'adaptive' && check.kind !== 'exploratory'
      return nextCheckInDays && cadenceReason && isAdaptive
        ? [{ measureId, everyDays: nextCheckInDays, reason: cadenceReason }]
        : []
    }),
  }
}

const findingOf = (
  { nextCheckInDays: _, ...finding }: z.output<typeof report>['findings'][number],
  { snapshotId }: ObservationReading,
): MeasureFinding => ({ ...finding, evidenceIds: snapshotId ? [snapshotId] : [] })
