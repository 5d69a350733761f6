import type { ConversationRow } from '../../conversations/conversation.ts'
import type { Store } from '../../store/store.ts'
import { shortened } from '../../text.ts'

const LONGEST = 40_000
const LONGEST_MESSAGE = 6000

/** The latest messages that the agent had heard or said, oldest first, as far as they fit. */
export function historyOf(store: Store, { id, forgotten }: ConversationRow): string {
  const messages = store.all<{ role: string; user_id: string | null; content: string }>(
    `SELECT role, user_id, content FROM messages WHERE conversation_id = ? AND rowid > ?
       AND (role = 'Agent' OR heard = 1) ORDER BY rowid DESC LIMIT 200`,
    id,
    forgotten,
  )
  const told: string[] = []
  let length = 0
  for (const { role, user_id, content } of messages) {
    const who = role === 'Agent' ? 'You' : user_id ? 'Founder' : 'Quorvane'
    const text = `${who}: ${shortened(content, LONGEST_MESSAGE)}`
    length += text.length
    if (length > LONGEST) break
    told.unshift(text)
  }
  return told.join('\n\n')
}
