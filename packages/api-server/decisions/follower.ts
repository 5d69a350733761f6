import {
  approvePlanAction,
  changePlanAction,
  changeRuleAction,
  startBuildAction,
} from '@quorvane/operating-contracts'
import type { Follower } from '../happenings/happening.ts'
import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'

interface Closed {
  id: string
  workspace_id: string
}

/** What only leads further in the initiative itself. Posts, ads and the like are worth deciding after its verdict. */
const ITS_OWN_WORK = [approvePlanAction, changePlanAction, startBuildAction].map(({ type }) => type)

const rejectWhere =
  (condition: string, ...types: string[]) =>
  (store: Store, touch: Touch, { id, workspace_id: workspaceId }: Closed) => {
    const rejected = store.all<{ id: string }>(
      `UPDATE actions SET status = 'Rejected', rejection_reason = 'The initiative was closed.', decided_at = ?
       WHERE mission_id = ? AND status = 'Pending' AND type ${condition} (SELECT value FROM json_each(?)) RETURNING id`,
      store.now().toISOString(),
      id,
      JSON.stringify(types),
    )
    settle(store, touch, workspaceId, ...rejected.map(action => action.id))
    touch({ workspaceId, entity: 'action', missionId: id })
  }

/** Rules are for all later work. */
const rejectAll = rejectWhere('NOT IN', changeRuleAction.type)

export const decisionFollower = {
  initiative: { abandoned: rejectAll, resolved: rejectWhere('IN', ...ITS_OWN_WORK), reopened: 'stays' },
  discussion: { closed: rejectAll },
} satisfies Follower
