import { IS_SUPPORT } from '../cases/investigation.ts'
import type { Follower } from '../happenings/happening.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import { rescheduleAll } from './schedule.ts'

export const automationFollower = {
  company: { moved: rescheduleAll },
  case: {
    /** The support agent works on it for the customer's sake alone; the founder's own agents may still count it. */
    closed(store, touch, { id, workspace_id }) {
      const agents = `SELECT a.id FROM automations a WHERE a.workspace_id = ? AND ${IS_SUPPORT}`
      store.run(
        `DELETE FROM automation_events WHERE conversation_id IS NULL AND payload ->> 'caseId' = ? AND automation_id IN (${agents})`,
        id,
        workspace_id,
      )
      const looks = store.all<{ id: string }>(
        `SELECT c.id FROM investigations i JOIN conversations c ON c.id = i.id WHERE i.case_id = ? AND c.subject_id IN (${agents})`,
        id,
        workspace_id,
      )
      for (const look of looks) stopTurns(store, touch, look.id, 'close')
    },
  },
} satisfies Follower
