import type { Measure, ObservationConfig } from '@quorvane/operating-contracts'
import type { AutomationRow } from '../automations/automation.ts'
import type { Verdict } from '../initiatives/records.ts'
import { isPromised } from '../observations/contract-signals.ts'
import { latestChecks } from '../observations/next-check.ts'
import { MISSION, observationOf } from '../observations/observation.ts'
import { standingOf } from '../observations/standing.ts'
import type { Store } from '../store/store.ts'

/**
 * What the readings say about an initiative: its outcome measures that have a target, each as it was last checked. They
 * decide only when every one of them is settled; a breached guardrail leaves the weighing to the founder. What the founder
 * ended, or set for a promise that another plan replaced, decides nothing.
 */
export function measuredVerdict(store: Store, missionId: string): Verdict | null {
  const statuses = store
    .all<AutomationRow>(`SELECT * FROM automations WHERE ${MISSION} = ?`, missionId)
    .flatMap(row => {
      const config = observationOf(row)
      const { measures, status } = config.observation
      if (status === 'planned' || status === 'ended') return []
      const standing = standingOf(latestChecks(store, row.id), config)
      return measures
        .filter(measure => measure.criterion.kind !== 'none' && measure.role !== 'supporting')
        .filter(measure => measure.status !== 'ended' && !isOutdated(store, measure, config))
        .map(({ id, role }) => ({
          role,
          status: standing?.criteria.find(one => one.measureId === id)?.status,
        }))
    })
  const outcomes = statuses.filter(one => one.role === 'outcome').map(one => one.status)
  if (outcomes.includes('not_met')) return 'not_met'
  if (!outcomes.length || outcomes.some(status => status !== 'met')) return null
  return statuses.some(one => one.role === 'guardrail' && one.status === 'not_met') ? null : 'met'
}

/** A measure that is bound to no signal reports on the target. */
function isOutdated(store: Store, { signalId }: Measure, { observation }: ObservationConfig): boolean {
  const signal = signalId ?? 'target'
  const before = observation.promises?.[signal]
  return before !== undefined && !isPromised(store, observation.missionId!, signal, before)
}
