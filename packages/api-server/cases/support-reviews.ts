import type { Store } from '../store/store.ts'
import { firstLine, lastReply } from '../turns/last-reply.ts'
import { nameOfCase } from './case.ts'
import { LATEST_LOOK } from './investigation.ts'
import { INBOX } from './known-sources.ts'
import { needsFounder } from './needs-founder.ts'

/** What the support agent found out in cases that need the founder, and whose customers asked nothing more since. */
export const supportReviews = (store: Store, workspaceId: string) =>
  store
    .all<{ runId: string; caseId: string; conversationId: string; at: string; isAnswered: 0 | 1 }>(
      // Under a post, others may wait on, and what it found for them holds.
      `SELECT r.id AS runId, s.id AS caseId, r.conversation_id AS conversationId, r.finished_at AS at,
         s.source = '${INBOX}' AND EXISTS (SELECT 1 FROM case_messages WHERE case_id = s.id AND author = 'support'
           AND julianday(written_at) > julianday(r.finished_at)) AS isAnswered
       FROM cases s JOIN runs r ON r.rowid = ${LATEST_LOOK}
       WHERE s.workspace_id = ? AND ${needsFounder('s')} AND r.status = 'Completed'
       AND EXISTS (SELECT 1 FROM json_each(r.receipt) e LEFT JOIN case_messages seen ON seen.id = e.value ->> 'upTo'
         WHERE e.value ->> 'ref' = 'case:' || s.id AND NOT EXISTS (SELECT 1 FROM case_messages
           WHERE case_id = s.id AND author = 'customer' AND NOT settled AND rowid > seen.rowid))
       ORDER BY r.rowid DESC LIMIT 20`,
      workspaceId,
    )
    .map(({ runId, caseId, conversationId, at, isAnswered }) => ({
      runId,
      caseId,
      at,
      title: nameOfCase(store, caseId),
      summary: `${isAnswered ? 'Before the latest answer there: ' : ''}${firstLine(lastReply(store, conversationId))}`,
    }))
