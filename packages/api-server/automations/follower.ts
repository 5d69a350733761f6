import { IS_SUPPORT } from '../cases/investigation.ts'
import { letGoOfLooks } from '../cases/wake-support.ts'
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
    closed(store, touch, row) {
      letGoOfLooks(store, row)
      const looks = store.all<{ id: string }>(
        `SELECT c.id FROM investigations i JOIN conversations c ON c.id = i.id
         JOIN automations a ON a.id = c.subject_id AND ${IS_SUPPORT} WHERE i.case_id = ?`,
        row.id,
      )
      for (const { id } of looks) stopTurns(store, touch, id, 'close')
    },
  },
} satisfies Follower
