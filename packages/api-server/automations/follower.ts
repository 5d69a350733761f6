import { IS_SUPPORT } from '../cases/investigation.ts'
import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import { type AutomationRow, touchAutomation } from './automation.ts'
import { rescheduleAll, setNextRun } from './schedule.ts'
import { letGo } from './waiting-runs.ts'

/** Those that the founder scheduled to work on a lead or an audience, such as its scouts, rest as long as it does. */
const agentsOn = (store: Store, salesRecordId: string) =>
  store.all<AutomationRow>(
    `SELECT a.* FROM automations a WHERE a.enabled = 1 AND a.config ->> '$.salesRecordId' = ? AND a.config ->> '$.kind' = 'scheduled'`,
    salesRecordId,
  )

function reschedule(store: Store, touch: Touch, { id }: { id: string }) {
  for (const agent of agentsOn(store, id)) {
    setNextRun(store, agent)
    touchAutomation(store, touch, agent)
  }
}

function rest(store: Store, touch: Touch, thing: { id: string }) {
  for (const agent of agentsOn(store, thing.id)) letGo(store, touch, agent)
  reschedule(store, touch, thing)
}

export const automationFollower = {
  company: { moved: rescheduleAll },
  lead: { lost: rest, reopened: reschedule },
  audience: { paused: rest, resumed: reschedule },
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
