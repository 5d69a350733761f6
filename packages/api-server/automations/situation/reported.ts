import { IS_SUPPORT } from '../../cases/investigation.ts'
import type { ConversationRow } from '../../conversations/conversation.ts'
import type { Store } from '../../store/store.ts'
import { type AutomationRow, configOf, IS_AUTOMATION } from '../automation.ts'
import { LAST_RUN } from './last-run.ts'
import { LISTED } from './listed.ts'
import { reportOf } from './report-of.ts'

const LONGEST = 600

const LATER = 'a later run of yours, which may have done already what you are told now, '

/**
 * What agents found by the clock or on an event stands nowhere else; each knows its own, but an earlier run none of the later
 * ones, which may have done already what it is told now. Of each the latest report, and all since the run before that ended
 * well: an agent that works on events may have had several. Support's findings stand in its cases.
 */
export const reported = (
  store: Store,
  workspaceId: string,
  { id, subject_id: own }: Pick<ConversationRow, 'id' | 'subject_id'>,
  clock: (at: string) => string,
) =>
  store
    .all<Pick<AutomationRow, 'config'> & { runId: string; conversation: string; at: string; isOwn: 0 | 1 }>(
      `SELECT config, runId, conversation, at, automation IS ? AS isOwn FROM (
         SELECT a.id AS automation, r.id AS runId, c.id AS conversation, r.finished_at AS at, max(r.rowid) AS latest,
           row_number() OVER (PARTITION BY a.id ORDER BY max(r.rowid) DESC) AS nth
         FROM automations a JOIN conversations c ON c.subject_id = a.id
           JOIN runs r ON r.conversation_id = c.id AND r.status = 'Completed'
         WHERE a.workspace_id = ? AND (a.id IS NOT ? OR c.rowid > (SELECT rowid FROM conversations WHERE id = ?))
           AND ${IS_AUTOMATION}
           AND NOT (${IS_SUPPORT}) AND json_extract(a.config, '$.brief') IS NULL GROUP BY c.id)
         JOIN automations ON id = automation
       WHERE nth = 1 OR at > nullif(${LAST_RUN}, '')
       ORDER BY nth > 1, latest DESC LIMIT ${LISTED}`,
      own ?? null,
      workspaceId,
      own ?? null,
      id,
      id,
    )
    .map(row => {
      const report = reportOf(store, row.conversation, LONGEST, clock)
      return `[${configOf(row).name}](/automations/runs/${row.runId}), ${row.isOwn ? LATER : ''}${clock(report?.at ?? row.at)}: ${report?.text ?? ''}`
    })

/** What initiatives prepared to go on by itself, until the founder takes it up, or closes the initiative without it. */
export const prepared = (store: Store, workspaceId: string) =>
  store
    .all<AutomationRow>(
      `SELECT * FROM automations WHERE workspace_id = ? AND enabled = 0 AND revision = 1 AND id IN (
         SELECT l.ref FROM links l JOIN conversations c ON c.id = l.conversation_id
         WHERE l.kind = 'automation' AND c.stage NOT IN ('Resolved', 'Abandoned'))
       ORDER BY rowid DESC LIMIT ${LISTED}`,
      workspaceId,
    )
    .map(row => `[${configOf(row).name}](/automations/${row.id}): off; only the founder turns it on`)
