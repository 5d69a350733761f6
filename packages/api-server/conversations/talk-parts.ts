// A room may hold the events and messages of years. It is told its end first, and then part after part what came before.
import type { Store } from '../store/store.ts'
import { IS_TASK } from './queue.ts'

/** Without what waits, and what the agent was told and an event of the same id shows. */
export const SHOWN = `conversation_id = ? AND (queued = 0 OR ${IS_TASK})
  AND NOT EXISTS (SELECT 1 FROM conversation_events e WHERE e.id = m.id)`

/** More than a window shows at once, and few enough that the server soon answers others again. */
const PART = 500

/** The rows of both tables from one place up to another, which is told already. */
export interface Part {
  from: Place
  before: Place
}

interface Place {
  event: number
  message: number
}

const BEGINNING: Place = { event: 0, message: 0 }
const END: Place = { event: Number.MAX_SAFE_INTEGER, message: Number.MAX_SAFE_INTEGER }

function placeOf(cursor: string): Place {
  const [event, message] = cursor.split('-').map(Number) as [number, number]
  return { event, message }
}

/** The last part of a conversation, or the one before the one that `cursor` leads back from. */
export function partBefore(
  store: Store,
  conversationId: string,
  cursor?: string,
): Part & { earlier?: string } {
  const before = cursor ? placeOf(cursor) : END
  const latest = store.all<{ kind: keyof Place; place: number }>(
    `SELECT kind, place FROM (
       SELECT * FROM (SELECT 'event' AS kind, rowid AS place, created_at FROM conversation_events
         WHERE conversation_id = ? AND rowid < ? ORDER BY rowid DESC LIMIT ${PART + 1})
       UNION ALL
       SELECT * FROM (SELECT 'message', rowid, created_at FROM messages m
         WHERE ${SHOWN} AND rowid < ? ORDER BY rowid DESC LIMIT ${PART + 1}))
     ORDER BY created_at DESC LIMIT ${PART + 1}`,
    conversationId,
    before.event,
    conversationId,
    before.message,
  )
  if (latest.length <= PART) return { from: BEGINNING, before }
  const first = (kind: keyof Place) =>
    Math.min(before[kind], ...latest.slice(0, PART).flatMap(row => (row.kind === kind ? row.place : [])))
  const from = { event: first('event'), message: first('message') }
  return { from, before, earlier: `${from.event}-${from.message}` }
}
