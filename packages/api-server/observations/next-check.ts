// When a measure is read next. Each has an interval of its own; the observation's clock only says at what time of day.
import {
  addDays,
  dayIn,
  type Measure,
  type ObservationConfig,
  startOfDay,
} from '@quorvane/operating-contracts'
import type { AutomationRow } from '../automations/automation.ts'
import { nextRun } from '../automations/schedule.ts'
import type { Store } from '../store/store.ts'
import { type CheckRow, checkOf, observationOf, readingsOf, touchObservation } from './observation.ts'
import type { ObservationCheck } from './records.ts'

/** Reads of other dates say nothing about the present. */
export const latestChecks = (store: Store, observationId: string, limit = 100): ObservationCheck[] =>
  store
    .all<CheckRow>(
      `SELECT * FROM observation_checks WHERE automation_id = ? AND record IS NOT NULL AND kind <> 'exploratory'
       ORDER BY rowid DESC LIMIT ${limit}`,
      observationId,
    )
    .map(checkOf)

export const judged = (check: ObservationCheck, measureId: string) =>
  check.findings.some(finding => finding.measureId === measureId) ||
  check.sourceErrors.some(error => error.measureId === measureId)

/** The first day on which a measure may be read again. */
function dueDay(
  measure: Measure,
  { timezone, observation }: ObservationConfig,
  checks: ObservationCheck[],
  today: string,
) {
  const dayOf = (check: ObservationCheck) => dayIn(new Date(check.checkedAt), timezone)
  // A check of a day to come was dated by a clock that ran ahead.
  const last = checks.find(check => judged(check, measure.id) && dayOf(check) <= today)
  if (!last) return ''
  const day = dayOf(last)
  // A source that failed may be back tomorrow.
  if (measure.metricId && last.sourceErrors.some(error => error.measureId === measure.id))
    return addDays(day, 1)
  const cadence = measure.cadence ?? observation.cadence
  const set =
    cadence.mode === 'adaptive' && last.appliedCadences.find(applied => applied.measureId === measure.id)
  return addDays(day, set ? set.everyDays : cadence.everyDays)
}

export const activeMeasures = ({ observation }: ObservationConfig) =>
  observation.measures.filter(measure => measure.status === 'active')

/** Before its launch there is nothing to judge. */
export const isLaunched = (store: Store, { observation: { startedAt } }: ObservationConfig) =>
  !startedAt || new Date(startedAt) <= store.now()

export function dueMeasures(store: Store, row: AutomationRow): Measure[] {
  const config = observationOf(row)
  if (!isLaunched(store, config)) return []
  const checks = latestChecks(store, row.id)
  const today = dayIn(store.now(), config.timezone)
  const asked = askedInVain(store, row.id)
  return activeMeasures(config).filter(
    measure => asked.includes(measure.id) || dueDay(measure, config, checks, today) <= today,
  )
}

/** What the founder wanted to know last, and no check told them, as when the laptop was closed on it. */
function askedInVain(store: Store, observationId: string): string[] {
  const last = store.get<CheckRow>(
    `SELECT c.* FROM observation_checks c JOIN runs r ON r.id = c.run_id
     WHERE c.rowid = (SELECT max(rowid) FROM observation_checks WHERE automation_id = ?)
       AND c.kind = 'manual' AND c.record IS NULL AND r.status IN ('Failed', 'Queued')`,
    observationId,
  )
  return last ? readingsOf(last).map(({ measureId }) => measureId) : []
}

/** From the records as they stand now. */
export function setNextCheck(store: Store, id: string) {
  const row = store.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', id)!
  store.run('UPDATE automations SET next_run_at = ?, owes_run = 0 WHERE id = ?', nextCheck(store, row), id)
}

/** A clock that ran ahead leaves a time that is too late: none lies beyond the next one from now. */
export function bringForward(store: Store, row: AutomationRow) {
  const next = nextCheck(store, row)
  if (!next || next >= row.next_run_at!) return
  store.write(touch => {
    setNextCheck(store, row.id)
    touchObservation(store, touch, row)
  })
}

function nextCheck(store: Store, row: AutomationRow): string | null {
  const config = observationOf(row)
  const measures = activeMeasures(config)
  if (config.observation.status !== 'active' || !measures.length) return null
  const checks = latestChecks(store, row.id)
  const today = dayIn(store.now(), config.timezone)
  const [first = ''] = measures.map(measure => dueDay(measure, config, checks, today)).sort()
  const begins = first && startOfDay(first, config.timezone).getTime() - 1
  const launch = Date.parse(config.observation.startedAt ?? '') - 1
  const after = Math.max(store.now().getTime(), begins || 0, launch || 0)
  return nextRun(config, config.timezone, new Date(after))
}
