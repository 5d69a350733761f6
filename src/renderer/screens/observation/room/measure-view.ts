import type { Measure, ObservationCheck } from '@quorvane/api-server'
import type { ObservationRoomState } from './use-room.ts'

const of =
  (id: string) =>
  ({ measureId }: { measureId: string }) =>
    measureId === id

/** What is known of a measure: by the check on show, else by the last one that read it. */
export function measureView(
  measure: Measure,
  { historical, shown, record, history, definition }: ObservationRoomState,
) {
  const isOwn = of(measure.id)
  const readIt = (check: ObservationCheck) => check.findings.some(isOwn) || check.sourceErrors.some(isOwn)
  const check = historical
    ? shown
    : ([...(record.measureChecks ?? history)]
        .sort((one, other) => other.checkedAt.localeCompare(one.checkedAt))
        .find(readIt) ?? null)
  const recorded = check?.definition.observation.measures.find(one => one.id === measure.id) ?? measure
  const finding = check?.findings.find(isOwn)
  const sourceError = check?.sourceErrors.find(isOwn)
  const applied = check?.appliedCadences.find(isOwn)
  const status = check?.criteria.find(isOwn)?.status
  const cadence = measure.cadence ?? definition.observation.cadence
  return {
    check,
    recorded,
    finding,
    sourceError,
    applied,
    cadence,
    everyDays: cadence.mode === 'adaptive' && applied ? applied.everyDays : cadence.everyDays,
    reading: record.readings.find(isOwn),
    state: sourceError ? 'measurement_failed' : finding?.state,
    /** Leads in place of the finding once the target has decided. */
    settled: recorded.criterion.kind !== 'none' && status && status !== 'unresolved' ? status : null,
  }
}
export type MeasureView = ReturnType<typeof measureView>
