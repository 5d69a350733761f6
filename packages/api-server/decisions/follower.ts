import {
  approvePlanAction,
  changePlanAction,
  changeRuleAction,
  startBuildAction,
} from '@quorvane/operating-contracts'
import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { rejectWaiting } from './reject-waiting.ts'

interface Closed {
  id: string
  workspace_id: string
}

/** What only leads further in the initiative itself. Posts, ads and the like are worth deciding after its verdict. */
const ITS_OWN_WORK = [approvePlanAction, changePlanAction, startBuildAction].map(({ type }) => type)

const rejectWhere =
  (condition: string, ...types: string[]) =>
  (store: Store, touch: Touch, { id, workspace_id: workspaceId }: Closed) =>
    rejectWaiting(
      store,
      touch,
      workspaceId,
      'The initiative was closed.',
      `mission_id = ? AND type ${condition} (SELECT value FROM json_each(?))`,
      id,
      JSON.stringify(types),
    )

/** Rules are for all later work. */
const rejectAll = rejectWhere('NOT IN', changeRuleAction.type)

export const decisionFollower = {
  initiative: { abandoned: rejectAll, resolved: rejectWhere('IN', ...ITS_OWN_WORK), reopened: 'stays' },
  discussion: { closed: rejectAll },
} satisfies Follower
