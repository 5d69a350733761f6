import { conversationById } from '../conversations/conversation.ts'
import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { resumeNoMore } from './resume-turns.ts'
import { stopTurns } from './stop-turns.ts'

function stop(store: Store, touch: Touch, { id }: { id: string }) {
  stopTurns(store, touch, id, 'close')
  resumeNoMore(store, touch, conversationById(store, id))
}

export const turnFollower = {
  // Whatever the founder says there begins a turn by itself.
  initiative: { abandoned: stop, resolved: stop, reopened: 'stays' },
  discussion: { closed: stop },
  build: { accepted: stop, cancelled: stop, reopened: 'stays' },
} satisfies Follower
