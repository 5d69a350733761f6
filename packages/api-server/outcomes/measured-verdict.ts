import type { CriterionStatus, Measure, ObservationConfig } from '@quorvane/operating-contracts'
import type { AutomationRow } from '../automations/automation.ts'
import type { Services } from '../context.ts'
import type { Verdict } from '../initiatives/records.ts'
import { isPromised } from '../observations/contract-signals.ts'
import { criterionStatus } from '../observations/criteria.ts'
import { latestChecks } from '../observations/next-check.ts'
import { MISSION, observationOf } from '../observations/observation.ts'
import { readMeasures } from '../observations/read-measures.ts'
import { standingOf } from '../observations/standing.ts'
import type { Store } from '../store/store.ts'

/** Nobody waits longer for a verdict; without an answer it is the founder's. */
const MOST_MS = 10_000

type Statuses = Map<string, CriterionStatus>

/** What the measures of an initiative say at this moment, by their ids; read only where it could decide otherwise. */
export async function criteriaNow(services: Services, missionId: string, chosen: Verdict): Promise<Statuses> {
  const { store } = services
  const checked = measuredVerdict(store, missionId)
  if (!checked || checked === chosen) return new Map()
  const read = weighed(store, missionId).map(async ({ row, config, measures }) => {
    const asked = { workspaceId: row.workspace_id, config, measures }
    // An initiative is closed on the day that its last number is told.
    const readings = await readMeasures(services, { ...asked, withToday: true })
    return measures.map((measure, at) => [measure.id, criterionStatus(measure, readings[at])] as const)
  })
  const late = new Promise<[]>(resolve => setTimeout(resolve, MOST_MS, []).unref())
  // Nothing that can't be read keeps an initiative open.
  const answers = Promise.all(read).catch(cause => {
    console.error('[outcomes]', cause)
    return []
  })
  return new Map((await Promise.race([answers, late])).flat())
}

/**
 * What the readings say about an initiative: its outcome measures that have a target, each as it was last checked and, once
 * they were read again, as it still is. They decide only when every one of them is settled; a breached guardrail leaves the
 * weighing to the founder.
 */
export function measuredVerdict(store: Store, missionId: string, now?: Statuses): Verdict | null {
  const weighty = weighed(store, missionId).flatMap(({ row, config, measures }) => {
    const standing = standingOf(latestChecks(store, row.id), config)
    return measures.map(({ id, role }) => {
      const checked = standing?.criteria.find(one => one.measureId === id)?.status
      return { role, statuses: [checked, now ? now.get(id) : checked] }
    })
  })
  const outcomes = weighty
    .filter(({ role }) => role === 'outcome')
    .map(({ statuses: [checked, anew] }) => (checked === anew ? anew : undefined))
  if (outcomes.includes('not_met')) return 'not_met'
  if (!outcomes.length || outcomes.some(status => status !== 'met')) return null
  return weighty.some(({ role, statuses }) => role === 'guardrail' && statuses.includes('not_met'))
    ? null
    : 'met'
}

/** What the founder ended, or set for a promise that another plan replaced, decides nothing. */
const weighed = (store: Store, missionId: string) =>
  store.all<AutomationRow>(`SELECT * FROM automations WHERE ${MISSION} = ?`, missionId).flatMap(row => {
    const config = observationOf(row)
    const { measures, status } = config.observation
    if (status === 'planned' || status === 'ended') return []
    return {
      row,
      config,
      measures: measures
        .filter(measure => measure.criterion.kind !== 'none' && measure.role !== 'supporting')
        .filter(measure => measure.status !== 'ended' && !isOutdated(store, measure, config)),
    }
  })

/** A measure that is bound to no signal reports on the target. */
function isOutdated(store: Store, { signalId }: Measure, { observation }: ObservationConfig): boolean {
  const signal = signalId ?? 'target'
  const before = observation.promises?.[signal]
  return before !== undefined && !isPromised(store, observation.missionId!, signal, before)
}
