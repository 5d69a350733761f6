import type { Follower } from '../happenings/happening.ts'
import { clearThread } from '../inbox/thread-field.ts'
import { caseOf } from './investigation.ts'

export const caseFollower = {
  operation: {
    /**
     * The answer that its agent left may tell the customer of it: nothing lies ready until there is another. It names no look
     * any more, and is kept for the next one: a later look may have left it, of which this operation's run knows nothing.
     */
    notDone(store, touch, { workspace_id: workspaceId, mission_id }) {
      const caseId = mission_id && caseOf(store, { id: mission_id })
      const its = `SELECT r.id FROM runs r JOIN conversations c ON c.id = r.conversation_id
        WHERE c.subject_id = (SELECT subject_id FROM conversations WHERE id = ?)`
      const left = `UPDATE case_events SET metadata = json_set(metadata, '$.runId', NULL)
        WHERE case_id = ? AND kind = 'suggestion' AND metadata ->> '$.runId' IN (${its})`
      if (!caseId || !store.run(left, caseId, mission_id)) return
      clearThread(store, touch, caseId)
      touch({ workspaceId, entity: 'case', id: caseId })
    },
  },
} satisfies Follower
