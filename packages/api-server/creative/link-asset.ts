import { addLink } from '../conversations/links.ts'
import type { MediaRecord } from '../media/records.ts'
import type { Store, Touch } from '../store/store.ts'

/** Puts a picture, film or recording into the hands of an initiative: its room shows it, and its agent knows it. */
export function linkAsset(
  store: Store,
  touch: Touch,
  initiative: { id: string; workspace_id: string },
  { id, title, mimeType }: Pick<MediaRecord, 'id' | 'title' | 'mimeType'>,
) {
  addLink(store, initiative, { kind: 'media', ref: id, title, metadata: { mimeType } })
  touch({ workspaceId: initiative.workspace_id, entity: 'mission', id: initiative.id })
}
