// What was said and done in a conversation, for initiatives and Builds alike.
import type { JsonObject } from '../records.ts'
import type { Store } from '../store/store.ts'
import { receiptsOf } from '../turns/receipt.ts'
import { IS_TASK } from './queue.ts'
import type { AttachmentDetail, MissionEvent, MissionMessage, Told } from './records.ts'

interface MessageRow {
  id: string
  role: 'User' | 'Agent'
  user_id: string | null
  content: string
  media_ids: string
  created_at: string
  updated_at: string
}

interface EventRow {
  id: string
  type: string
  title: string
  description: string | null
  tool_name: string | null
  resource_type: string | null
  resource_id: string | null
  metadata: string
  created_at: string
}

/** Without what waits, and what the agent was told and an event of the same id shows. */
const SHOWN = `conversation_id = ? AND (queued = 0 OR ${IS_TASK})
  AND NOT EXISTS (SELECT 1 FROM conversation_events e WHERE e.id = m.id)`

/** For a screen that has what was told until `knownUntil`, the rest: a room of thousands is read again at each step. */
export const toldOf = (store: Store, conversationId: string, knownUntil?: string): Told => ({
  ...eventsOf(store, conversationId, knownUntil),
  ...messagesOf(store, conversationId, knownUntil),
})

function messagesOf(store: Store, conversationId: string, knownUntil?: string) {
  if (!knownUntil) {
    const all = `SELECT * FROM messages m WHERE ${SHOWN} ORDER BY rowid`
    return { messages: shownMessages(store, conversationId, store.all<MessageRow>(all, conversationId)) }
  }
  const { messageCount } = store.get<{ messageCount: number }>(
    `SELECT count(*) AS messageCount FROM messages m WHERE ${SHOWN}`,
    conversationId,
  )!
  // What changes within a moment bears its time, also after someone read it: that is told once more.
  const news = store.all<MessageRow>(
    `SELECT * FROM messages m INDEXED BY news_of_talk WHERE ${SHOWN} AND told_at >= ? ORDER BY rowid`,
    conversationId,
    knownUntil,
  )
  return { messages: shownMessages(store, conversationId, news), messageCount }
}

function shownMessages(store: Store, conversationId: string, rows: MessageRow[]): MissionMessage[] {
  if (!rows.length) return []
  const receipts = receiptsOf(store, conversationId)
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

const eventOf = (row: EventRow): MissionEvent => ({
  id: row.id,
  type: row.type,
  title: row.title,
  description: row.description,
  createdAt: row.created_at,
  toolName: row.tool_name,
  resourceType: row.resource_type,
  resourceId: row.resource_id,
  metadata: JSON.parse(row.metadata) as JsonObject,
})

function eventsOf(store: Store, conversationId: string, knownUntil?: string) {
  if (!knownUntil) {
    const all = 'SELECT * FROM conversation_events WHERE conversation_id = ? ORDER BY rowid'
    return { events: store.all<EventRow>(all, conversationId).map(eventOf) }
  }
  const { eventCount } = store.get<{ eventCount: number }>(
    'SELECT count(*) AS eventCount FROM conversation_events WHERE conversation_id = ?',
    conversationId,
  )!
  const news = store.all<EventRow>(
    `SELECT * FROM conversation_events INDEXED BY news_of_conversation
     WHERE conversation_id = ? AND told_at > ? ORDER BY rowid`,
    conversationId,
    knownUntil,
  )
  return { events: news.map(eventOf), eventCount }
}
