import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { stopTurns } from './stop-turns.ts'

const stop = (store: Store, touch: Touch, { id }: { id: string }) => stopTurns(store, touch, id, 'close')

export const turnFollower = {
  // Whatever the founder says there begins a turn by itself.
  initiative: { abandoned: stop, resolved: stop, reopened: 'stays' },
  discussion: { closed: stop },
  build: { accepted: stop, cancelled: stop, reopened: 'stays' },
} satisfies Follower
