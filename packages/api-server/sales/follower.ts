import type { Follower } from '../happenings/happening.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import { findTalk } from './sales-talk.ts'

export const salesFollower = {
  lead: {
    /** What the sales agent asked about it needs no answer any more. */
    lost(store, touch, { id }) {
      const talk = findTalk(store, id)
      if (talk) stopTurns(store, touch, talk.id, 'close')
    },
    reopened: 'stays',
  },
} satisfies Follower
