import { besidesFindings } from '../../observations/besides-findings.ts'
import { latestChecks } from '../../observations/next-check.ts'
import { IS_OBSERVATION, observationOf } from '../../observations/observation.ts'
import { standingOf } from '../../observations/standing.ts'
import type { Store } from '../../store/store.ts'
import type { AutomationRow } from '../automation.ts'
import { LISTED } from './listed.ts'

/** What the watched measures say, each observation by its latest check, and which the founder has yet to start. */
export const observed = (store: Store, workspaceId: string, clock: (at: string) => string) =>
  store
    .all<AutomationRow>(
      `SELECT * FROM automations WHERE workspace_id = ? AND ${IS_OBSERVATION}
         AND json_extract(config, '$.observation.status') IN ('active', 'planned') ORDER BY rowid DESC LIMIT ${LISTED}`,
      workspaceId,
    )
    .flatMap(row => {
      const config = observationOf(row)
      if (config.observation.status === 'planned')
        return `[${config.name}](/observe/${row.id}): not started; nothing is read before the founder starts it`
      const check = standingOf(latestChecks(store, row.id), config)
      const reason = check?.attention.reason
      const found = [
        check
          ? `${clock(check.checkedAt)}: ${check.overall.replaceAll('_', ' ')}`
          : 'started; no check has found anything yet',
        check?.headline,
        reason && `needs a look: ${reason}`,
        ...besidesFindings(store, row, check),
      ]
      return `[${config.name}](/observe/${row.id}), ${found.filter(Boolean).join('; ')}`
    })
