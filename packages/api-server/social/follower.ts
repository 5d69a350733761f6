import { publishPostAction } from '@quorvane/operating-contracts'
import { restate } from '../decisions/propose.ts'
import { waitingOf } from '../decisions/waiting.ts'
import type { Follower } from '../happenings/happening.ts'

export const socialFollower = {
  account: {
    /** The founder reads where a post goes as it is called now. */
    renamed(store, touch, { id, workspace_id, label }) {
      for (const action of waitingOf(store, workspace_id, publishPostAction))
        if (id in action.payload.labels)
          restate(store, touch, action, {
            ...action.payload,
            labels: { ...action.payload.labels, [id]: label },
          })
    },
  },
} satisfies Follower
