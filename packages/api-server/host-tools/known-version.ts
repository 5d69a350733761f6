// An agent writes over nothing that it doesn't know: neither the founder's words nor another agent's.
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'

interface Changed {
  /** The document, the video or whatever else it is. */
  id: string
  /** The version that stands now. */
  versionId: string
}

/**
 * The agent names the version that its change starts from; without one it goes on from where it left the text itself. Only
 * inside the write that makes the change.
 */
export const knows = (
  store: Store,
  conversation: { id: string },
  { id, versionId }: Changed,
  named?: string,
) => (named ?? leftAt(store, conversation, id)) === versionId

/** `instead` tells it what to do when there is a newer one. */
export function requireKnown(
  store: Store,
  conversation: { id: string },
  changed: Changed,
  named: string | undefined,
  instead: () => string,
) {
  if (!knows(store, conversation, changed, named)) throw new Refusal('CONFLICT', instead())
}

const leftAt = (store: Store, conversation: { id: string }, id: string) =>
  store.get<{ version_id: string }>(
    'SELECT version_id FROM left_versions WHERE conversation_id = ? AND subject_id = ?',
    conversation.id,
    id,
  )?.version_id

export const rememberLeft = (store: Store, conversation: { id: string }, { id, versionId }: Changed) =>
  store.run(
    'INSERT OR REPLACE INTO left_versions (conversation_id, subject_id, version_id) VALUES (?, ?, ?)',
    conversation.id,
    id,
    versionId,
  )
