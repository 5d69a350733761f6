import { type ConversationRow, conversationById, isClosed, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import type { Store, Touch } from '../store/store.ts'
import { shortened } from '../text.ts'
import { lastReply } from '../turns/last-reply.ts'
import { speak } from '../turns/speak.ts'

const FINISHED = 'build_finished'

/** Lets the initiative go on from a Build's first result; what the founder settles with the Build later is theirs. */
export function tellInitiative(store: Store, touch: Touch, build: ConversationRow) {
  if (!build.initiative_id) return
  const initiative = conversationById(store, build.initiative_id)
  const wasTold = store.get(
    'SELECT 1 FROM conversation_events WHERE conversation_id = ? AND type = ? AND resource_id = ?',
    initiative.id,
    FINISHED,
    build.id,
  )
  if (wasTold || isClosed(initiative)) return
  const title = `Build finished: ${nameOf(build)}`
  const description = shortened(lastReply(store, build.id) ?? '', 4000)
  const id = speak(
    store,
    touch,
    initiative.id,
    { userId: null, content: `${title}\n\n${description}`.trim() },
    'build finished',
  )
  addEvent(store, initiative, {
    id,
    type: FINISHED,
    title,
    description,
    resourceType: 'build',
    resourceId: build.id,
  })
}
