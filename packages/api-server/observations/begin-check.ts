// A check is read from the source first and then judged by an agent, in a room of its own.
import type { InsightPeriod, Measure } from '@quorvane/operating-contracts'
import type { AutomationRow } from '../automations/automation.ts'
import { isAtWork, requireIdle, startRun } from '../automations/start-run.ts'
import type { Services } from '../context.ts'
import { lookOften } from '../look-often.ts'
import { fromNow } from '../store/from-now.ts'
import { once } from '../store/once.ts'
import type { Store } from '../store/store.ts'
import { bringForward, dueMeasures, setNextCheck } from './next-check.ts'
import { type CheckRow, IS_OBSERVATION, observationOf, touchObservation } from './observation.ts'
import { readMeasures } from './read-measures.ts'
import type { ObservationCheck } from './records.ts'

/** A laptop wakes up before its network: what could not be read is read once more, and only then judged. */
const PATIENCE_MS = 15 * 60_000

interface Wanted {
  kind: ObservationCheck['kind']
  measures: Measure[]
  period?: InsightPeriod
  /** The founder's own request, which begins one check however often it comes. */
  asked?: { requestId?: string }
}

/** Refuses while another check is under way. By the clock, one that still waits for a device is read anew. */
export async function beginCheck(
  services: Services,
  row: AutomationRow,
  { kind, measures, period, asked = {} }: Wanted,
) {
  const { store } = services
  const config = observationOf(row)
  const readings = await readMeasures(services, { workspaceId: row.workspace_id, config, measures, period })
  const isOutOfReach = measures.some(
    ({ id, metricId }) => metricId && readings.some(one => one.measureId === id && !one.reading),
  )
  if (kind === 'scheduled' && !row.owes_run && isOutOfReach)
    return store.write(touch => {
      // Unless the founder changed or ended it while the source was answering.
      const isLater = store.run(
        'UPDATE automations SET next_run_at = ?, owes_run = 1 WHERE id = ? AND next_run_at = ?',
        fromNow(store, PATIENCE_MS),
        row.id,
        row.next_run_at,
      )
      if (isLater) touchObservation(store, touch, row)
    })
  return store.write(touch =>
    once(store, row.workspace_id, 'checkObservation', asked, () => {
      const waiting = kind === 'scheduled' ? waitingCheck(store, row) : undefined
      // The founder may have asked twice, or ended it, while the source was answering.
      if (!waiting) requireIdle(store, row.id)
      const current = store.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', row.id)
      if (!current || observationOf(current).observation.status === 'ended') return null
      const runId =
        waiting?.run_id ?? startRun(store, touch, row, kind === 'scheduled' ? 'schedule' : 'founder')
      store.run('DELETE FROM observation_checks WHERE run_id = ?', runId)
      store.insert('observation_checks', {
        run_id: runId,
        workspace_id: row.workspace_id,
        automation_id: row.id,
        kind: waiting?.kind ?? kind,
        definition: JSON.stringify(config),
        readings: JSON.stringify(readings),
      })
      if (kind === 'scheduled') setNextCheck(store, row.id)
      touchObservation(store, touch, row)
      return runId
    }),
  )
}

/** With the window closed over a weekend, what was read for it on Saturday would be judged on Monday. */
const waitingCheck = (store: Store, { id }: AutomationRow) =>
  store.get<CheckRow>(
    `SELECT c.* FROM observation_checks c JOIN runs r ON r.id = c.run_id
     WHERE c.automation_id = ? AND c.kind <> 'exploratory' AND r.status = 'Queued'`,
    id,
  )

/** Observations whose source is being asked for a scheduled check. */
const beginning = new WeakMap<Store, Set<string>>()

/** By the clock: whatever is due is read, and nothing begins twice. */
async function beginDueCheck(services: Services, row: AutomationRow) {
  const { store } = services
  if (row.next_run_at! > store.now().toISOString()) return bringForward(store, row)
  const underWay = beginning.get(store) ?? new Set()
  beginning.set(store, underWay)
  if (underWay.has(row.id) || (isAtWork(store, row.id) && !waitingCheck(store, row))) return
  const measures = dueMeasures(store, row)
  if (!measures.length) return store.write(() => setNextCheck(store, row.id))
  underWay.add(row.id)
  try {
    await beginCheck(services, row, { kind: 'scheduled', measures })
  } finally {
    underWay.delete(row.id)
  }
}

/** Starts what is due; whatever came while the server was off is still due, once. */
export function beginDueChecks(services: Services) {
  const scheduled = services.store.all<AutomationRow>(
    `SELECT * FROM automations WHERE enabled = 1 AND next_run_at IS NOT NULL AND ${IS_OBSERVATION}
     ORDER BY next_run_at`,
  )
  for (const row of scheduled)
    beginDueCheck(services, row).catch(cause => console.error('[observations]', cause))
}

export const keepObserving = (services: Services) =>
  lookOften({ everySeconds: 15, name: 'observations' }, () => beginDueChecks(services))
