// A check is read from the source first and then judged by an agent, in a room of its own.
import type { InsightPeriod, Measure } from '@quorvane/operating-contracts'
import type { AutomationRow } from '../automations/automation.ts'
import { isAtWork, requireIdle, startRun } from '../automations/start-run.ts'
import type { Store } from '../store/store.ts'
import { dueMeasures, setNextCheck } from './next-check.ts'
import { observationOf, touchObservation } from './observation.ts'
import { readMeasures } from './read-measures.ts'
import type { ObservationCheck } from './records.ts'

interface Wanted {
  kind: ObservationCheck['kind']
  measures: Measure[]
  period?: InsightPeriod
}

/** Refuses while another check is under way. */
export async function beginCheck(store: Store, row: AutomationRow, { kind, measures, period }: Wanted) {
  requireIdle(store, row.id)
  const config = observationOf(row)
  const readings = await readMeasures(store, { workspaceId: row.workspace_id, config, measures, period })
  return store.write(touch => {
    // The founder may have asked twice, or ended it, while the source was answering.
    requireIdle(store, row.id)
    const current = store.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', row.id)
    if (!current || observationOf(current).observation.status === 'ended') return null
    const runId = startRun(store, touch, row, kind === 'scheduled' ? 'schedule' : 'founder')
    store.insert('observation_checks', {
      run_id: runId,
      workspace_id: row.workspace_id,
      automation_id: row.id,
      kind,
      definition: JSON.stringify(config),
      readings: JSON.stringify(readings),
    })
    if (kind === 'scheduled') setNextCheck(store, row.id)
    touchObservation(store, touch, row)
    return runId
  })
}

/** Observations whose source is being asked for a scheduled check. */
const beginning = new WeakMap<Store, Set<string>>()

/** By the clock: whatever is due is read, and nothing begins twice. */
export async function beginDueCheck(store: Store, row: AutomationRow) {
  const underWay = beginning.get(store) ?? new Set()
  beginning.set(store, underWay)
  if (underWay.has(row.id) || isAtWork(store, row.id)) return
  const measures = dueMeasures(store, row)
  if (!measures.length) return store.write(() => setNextCheck(store, row.id))
  underWay.add(row.id)
  try {
    await beginCheck(store, row, { kind: 'scheduled', measures })
  } finally {
    underWay.delete(row.id)
  }
}
