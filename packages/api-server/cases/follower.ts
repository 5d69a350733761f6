import type { Follower } from '../happenings/happening.ts'
import { clearThread } from '../inbox/thread-case.ts'
import { caseOf } from './investigation.ts'

export const caseFollower = {
  operation: {
    /** The answer that its agent left may tell the customer of it: nothing lies ready until there is another. */
    notDone(store, touch, { workspace_id: workspaceId, mission_id }) {
      const caseId = mission_id && caseOf(store, { id: mission_id })
      if (!caseId) return
      store.run(`DELETE FROM case_events WHERE case_id = ? AND kind = 'suggestion'`, caseId)
      clearThread(store, touch, caseId)
      touch({ workspaceId, entity: 'case', id: caseId })
    },
  },
} satisfies Follower
