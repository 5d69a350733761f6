import { besidesFindings } from '../../observations/besides-findings.ts'
import { latestChecks } from '../../observations/next-check.ts'
import { IS_OBSERVATION, observationOf } from '../../observations/observation.ts'
import { standingOf } from '../../observations/standing.ts'
import type { Store } from '../../store/store.ts'
import { cut, latest, shortened } from '../../text.ts'
import type { AutomationRow } from '../automation.ts'
import { LAST_RUN } from './last-run.ts'
import { LISTED } from './listed.ts'

const LONGEST = 600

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
        // The founder may have told it what was missing, which it judges only with its next check.
        ...(check ? saidSince(store, check.runId) : []),
        ...besidesFindings(store, row, check),
      ]
      return `[${config.name}](/observe/${row.id}), ${found.filter(Boolean).join('; ')}`
    })

/** What its agent answered the founder after the check. */
function saidSince(store: Store, runId: string) {
  const answers = store.all<{ text: string }>(
    `SELECT m.content AS text, max(m.rowid) FROM runs this
       JOIN runs r ON r.conversation_id = this.conversation_id AND r.rowid > this.rowid AND r.status = 'Completed'
       JOIN messages m ON m.run_id = r.id AND m.role = 'Agent'
     WHERE this.id = ? GROUP BY r.id ORDER BY r.rowid`,
    runId,
  )
  return latest(
    answers.map(({ text }) => `afterwards: ${text}`),
    text => shortened(text, LONGEST),
    LONGEST,
  )
}

/** What the founder concluded when they ended one stands nowhere else. */
export const concluded = (store: Store, workspaceId: string, runId: string, clock: (at: string) => string) =>
  store
    .all<AutomationRow>(
      `SELECT * FROM automations WHERE workspace_id = ? AND ${IS_OBSERVATION}
         AND json_extract(config, '$.observation.status') = 'ended' AND updated_at > ${LAST_RUN}
       ORDER BY updated_at DESC LIMIT ${LISTED}`,
      workspaceId,
      runId,
    )
    .map(row => {
      const { name, observation } = observationOf(row)
      const [check] = latestChecks(store, row.id, 1)
      const found = [
        `ended by the founder ${clock(row.updated_at)}`,
        check?.headline && `last found: ${check.headline}`,
        observation.closingNote && `closing note: ${cut(observation.closingNote, 1000)}`,
      ]
      return `[${name}](/observe/${row.id}), ${found.filter(Boolean).join('; ')}`
    })
