import { IS_SUPPORT } from '../../cases/investigation.ts'
import type { Store } from '../../store/store.ts'
import { type AutomationRow, configOf, IS_AUTOMATION } from '../automation.ts'
import { LISTED } from './listed.ts'
import { reportOf } from './report-of.ts'

const LONGEST = 600

/**
 * What agents found by the clock or on an event stands nowhere else; each knows its own. Of each the latest report, and all
 * since the run before this one: an agent that works on events may have had several. Support's findings stand in its cases.
 */
export const reported = (
  store: Store,
  workspaceId: string,
  own: string | null | undefined,
  clock: (at: string) => string,
) =>
  store
    .all<Pick<AutomationRow, 'config'> & { runId: string; conversation: string; at: string }>(
      `SELECT config, runId, conversation, at FROM (
         SELECT a.id AS automation, r.id AS runId, c.id AS conversation, r.finished_at AS at, max(r.rowid) AS latest,
           row_number() OVER (PARTITION BY a.id ORDER BY max(r.rowid) DESC) AS nth
         FROM automations a JOIN conversations c ON c.subject_id = a.id
           JOIN runs r ON r.conversation_id = c.id AND r.status = 'Completed'
         WHERE a.workspace_id = ? AND a.id IS NOT ? AND ${IS_AUTOMATION}
           AND NOT (${IS_SUPPORT}) AND json_extract(a.config, '$.brief') IS NULL GROUP BY c.id)
         JOIN automations ON id = automation
       WHERE nth = 1 OR at > (SELECT created_at FROM conversations WHERE subject_id = ? ORDER BY rowid DESC LIMIT 1, 1)
       ORDER BY nth > 1, latest DESC LIMIT ${LISTED}`,
      workspaceId,
      own ?? null,
      own ?? null,
    )
    .map(
      row =>
        `[${configOf(row).name}](/automations/runs/${row.runId}), ${clock(row.at)}: ${reportOf(store, row.conversation, LONGEST)?.text ?? ''}`,
    )
