import { type ConversationRow, conversationById, isClosed, nameOf } from '../conversations/conversation.ts'
import type { Store, Touch } from '../store/store.ts'
import { shortened } from '../text.ts'
import { lastReply } from '../turns/last-reply.ts'
import { tellAgent } from '../turns/tell-agent.ts'

const FINISHED = { type: 'build_finished', says: 'Build finished' }
const FAILED = { type: 'error', says: 'Build failed' }

/**
 * Lets the initiative go on from a Build's first result, and from its first failure before that; what the founder
 * settles with the Build later is theirs.
 */
export function tellInitiative(store: Store, touch: Touch, build: ConversationRow, error: string | null) {
  if (!build.initiative_id) return
  const initiative = conversationById(store, build.initiative_id)
  const end = error === null ? FINISHED : FAILED
  const wasTold = store.get(
    'SELECT 1 FROM conversation_events WHERE conversation_id = ? AND type IN (?, ?) AND resource_id = ?',
    initiative.id,
    FINISHED.type,
    end.type,
    build.id,
  )
  if (wasTold || isClosed(initiative)) return
  const text = shortened(error ?? lastReply(store, build.id) ?? '', 4000)
  tellAgent(
    store,
    touch,
    initiative.id,
    { what: end.says, about: { kind: 'Build', id: build.id, name: nameOf(build) }, text },
    { trigger: end.says.toLowerCase(), event: { type: end.type } },
  )
}
