import type { ConversationRow } from '../../conversations/conversation.ts'
import type { Store } from '../../store/store.ts'
import { cut } from '../../text.ts'
import { IS_AUTOMATION } from '../automation.ts'
import { LISTED } from './listed.ts'

/**
 * What outside systems told the founder's other agents, which have yet to report on it, as in the morning after a night. An
 * agent's own events each have a run of their own: told of them in another, it would report them twice.
 */
export const newEvents = (
  store: Store,
  workspaceId: string,
  { subject_id: own }: Pick<ConversationRow, 'subject_id'>,
  clock: (at: string) => string,
): string[] =>
  store
    .all<{ name: string; type: string; at: string; payload: string }>(
      `SELECT a.config ->> '$.name' AS name, e.type, e.occurred_at AS at, e.payload
       FROM automation_events e JOIN automations a ON a.id = e.automation_id
       WHERE a.workspace_id = ? AND a.enabled = 1 AND ${IS_AUTOMATION} AND a.config ->> '$.support' IS NULL
         AND a.id IS NOT ? AND (e.conversation_id IS NULL
           OR e.conversation_id IN (SELECT conversation_id FROM runs WHERE finished_at IS NULL))
       ORDER BY e.rowid DESC LIMIT ${LISTED}`,
      workspaceId,
      own ?? null,
    )
    .map(({ name, type, at, payload }) => `${type}, ${clock(at)}, for “${name}”: ${cut(payload, 300)}`)
