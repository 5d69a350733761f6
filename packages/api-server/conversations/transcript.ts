// What was said and done in a conversation, for initiatives and Builds alike.
import type { Store } from '../store/store.ts'
import { receiptsOf } from '../turns/receipt.ts'
import { closedStep } from './closed-step.ts'
import type { EventRow } from './events.ts'
import type { AttachmentDetail, MissionMessage, Told } from './records.ts'
import { partBefore, SHOWN } from './talk-parts.ts'

interface MessageRow {
  id: string
  role: 'User' | 'Agent'
  user_id: string | null
  content: string
  media_ids: string
  run_id: string | null
  created_at: string
  updated_at: string
}

/** For a screen that has what was told until `knownUntil`, the rest: a room of thousands is read again at each step. */
export const toldOf = (store: Store, conversationId: string, knownUntil?: string): Told =>
  knownUntil ? newsOf(store, conversationId, knownUntil) : toldBefore(store, conversationId)

/** The end of a conversation, or what came before the part that `earlier` was told with. */
export function toldBefore(store: Store, conversationId: string, earlier?: string): Told {
  const { from, before, ...more } = partBefore(store, conversationId, earlier)
  const events = store.all<EventRow>(
    'SELECT * FROM conversation_events WHERE conversation_id = ? AND rowid >= ? AND rowid < ? ORDER BY rowid',
    conversationId,
    from.event,
    before.event,
  )
  const messages = store.all<MessageRow>(
    `SELECT * FROM messages m WHERE ${SHOWN} AND rowid >= ? AND rowid < ? ORDER BY rowid`,
    conversationId,
    from.message,
    before.message,
  )
  return { events: events.map(closedStep), messages: shownMessages(store, messages), ...more }
}

function newsOf(store: Store, conversationId: string, knownUntil: string): Told {
  const { eventCount } = store.get<{ eventCount: number }>(
    'SELECT count(*) AS eventCount FROM conversation_events WHERE conversation_id = ?',
    conversationId,
  )!
  const { messageCount } = store.get<{ messageCount: number }>(
    `SELECT count(*) AS messageCount FROM messages m WHERE ${SHOWN}`,
    conversationId,
  )!
  const events = store.all<EventRow>(
    `SELECT * FROM conversation_events INDEXED BY news_of_conversation
     WHERE conversation_id = ? AND told_at > ? ORDER BY rowid`,
    conversationId,
    knownUntil,
  )
  // What changes within a moment bears its time, also after someone read it: that is told once more.
  const messages = store.all<MessageRow>(
    `SELECT * FROM messages m INDEXED BY news_of_talk WHERE ${SHOWN} AND told_at >= ? ORDER BY rowid`,
    conversationId,
    knownUntil,
  )
  return {
    events: events.map(closedStep),
    eventCount,
    messages: shownMessages(store, messages),
    messageCount,
  }
}

function shownMessages(store: Store, rows: MessageRow[]): MissionMessage[] {
  const receipts = receiptsOf(store, [...new Set(rows.map(row => row.run_id))])
  return rows.map(row => {
    const mediaIds = JSON.parse(row.media_ids) as string[]
    return {
      id: row.id,
      role: row.role,
      userId: row.user_id,
      content: row.content,
      createdAt: row.created_at,
      updatedAt: row.updated_at,
      mediaIds,
      attachmentDetails: mediaIds.length ? attachments(store, mediaIds) : [],
      receipt: receipts.get(row.id) ?? null,
    }
  })
}

const attachments = (store: Store, mediaIds: string[]) =>
  store.all<AttachmentDetail>(
    `SELECT id, title, mime_type AS mimeType FROM media WHERE id IN (SELECT value FROM json_each(?))`,
    JSON.stringify(mediaIds),
  )
