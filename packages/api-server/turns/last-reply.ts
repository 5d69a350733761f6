import type { Store } from '../store/store.ts'
import { unlinked } from '../text.ts'

/** A reply is Markdown; notifications and lists show one plain line. */
export const firstLine = (reply = '') =>
  unlinked(
    (/\S.*/.exec(reply)?.[0] ?? '').replace(/^#+ |\*\*|`/g, '').replace(/(?<!\w)\*(\S[^*]*)\*(?!\w)/g, '$1'),
  )

export const lastReply = (store: Store, conversationId: string) =>
  store.get<{ content: string }>(
    `SELECT content FROM messages WHERE conversation_id = ? AND role = 'Agent' ORDER BY rowid DESC LIMIT 1`,
    conversationId,
  )?.content

/** What one turn said last; a turn may also end without a word. */
export const replyOfTurn = (store: Store, { id, conversation_id }: { id: string; conversation_id: string }) =>
  store.get<{ content: string }>(
    `SELECT content FROM messages WHERE conversation_id = ? AND role = 'Agent' AND run_id = ?
     ORDER BY rowid DESC LIMIT 1`,
    conversation_id,
    id,
  )?.content
