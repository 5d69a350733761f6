import { conversationById } from '../conversations/conversation.ts'
import type { Follower } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { resumeNoMore } from './resume-turns.ts'
import { stopTurns } from './stop-turns.ts'

const stop = (store: Store, touch: Touch, { id }: { id: string }) => stopTurns(store, touch, id, 'close')

function stopBuild(store: Store, touch: Touch, build: { id: string }) {
  stop(store, touch, build)
  resumeNoMore(store, touch, conversationById(store, build.id))
}

export const turnFollower = {
  // Whatever the founder says there begins a turn by itself.
  initiative: { abandoned: stop, resolved: stop, reopened: 'stays' },
  discussion: { closed: stop },
  build: { accepted: stopBuild, cancelled: stopBuild, reopened: 'stays' },
} satisfies Follower
