import { randomUUID } from 'node:crypto'
import type { JsonObject } from '../records.ts'
import type { Store } from '../store/store.ts'
import { nextMoment } from './moment.ts'
import type { MissionEvent } from './records.ts'
import { shownMetadata } from './shown-metadata.ts'

export interface NewEvent {
  id?: string
  type: string
  title: string
  description?: string | null
  toolName?: string | null
  resourceType?: string | null
  resourceId?: string | null
  metadata?: JsonObject
}

export interface EventRow {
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

export const eventOf = (row: EventRow): MissionEvent => ({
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

/** Adds a line to a conversation's stream; one that is told again with its id is completed, not doubled. */
export function addEvent(store: Store, conversation: { id: string; workspace_id: string }, event: NewEvent) {
  const at = nextMoment(store, conversation.id)
  store.run(
    `INSERT INTO conversation_events (id, workspace_id, conversation_id, type, title, description, tool_name,
       resource_type, resource_id, metadata, created_at, told_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET title = excluded.title, description = excluded.description,
       metadata = excluded.metadata, told_at = excluded.told_at WHERE conversation_id = excluded.conversation_id`,
    event.id ?? randomUUID(),
    conversation.workspace_id,
    conversation.id,
    event.type,
    event.title,
    event.description ?? null,
    event.toolName ?? null,
    event.resourceType ?? null,
    event.resourceId ?? null,
    JSON.stringify(event.type === 'tool_call' ? shownMetadata(event.metadata ?? {}) : (event.metadata ?? {})),
    at,
    at,
  )
}
