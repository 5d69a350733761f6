import type { Follower } from '../happenings/happening.ts'
import { nameAnew } from './name-anew.ts'

export const adFollower = {
  account: {
    renamed: (store, touch, { id, workspace_id, label }) =>
      nameAnew(store, touch, workspace_id, { kind: 'account', id, name: label }),
  },
} satisfies Follower
