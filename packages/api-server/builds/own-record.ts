// What only a Build has besides its conversation: its task, how it ended, and what it has changed.
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'

export interface OwnRecord {
  /** The task of the plan that it was started for. */
  task_id: string | null
  /** The founder accepted it. */
  completed_at: string | null
  /** It ended with its initiative, or with the task that it waited to build. */
  cancelled_at: string | null
}
export type BuildRow = ConversationRow & OwnRecord

/** For queries over Builds, which call the conversation `b` and its own record `own`. */
export const BUILDS = 'conversations b JOIN builds own ON own.id = b.id'
export const BUILD = 'b.*, own.task_id, own.completed_at, own.cancelled_at'

export const buildById = (store: Store, id: string) =>
  store.get<BuildRow>(`SELECT ${BUILD} FROM ${BUILDS} WHERE b.id = ?`, id)!

export const hasEnded = ({ completed_at, cancelled_at }: OwnRecord) => !!(completed_at || cancelled_at)

/** Before anything is said in it: what was said may only begin its work once the task is known. */
export const openRecord = (store: Store, id: string, workspaceId: string, taskId: string | null) =>
  store.insert('builds', { id, workspace_id: workspaceId, task_id: taskId, diff: '' })

/** `ended` says when and how; null opens it again. */
export const endBuild = (store: Store, id: string, ended: 'completed' | 'cancelled' | null) => {
  const at = store.now().toISOString()
  store.run(
    'UPDATE builds SET completed_at = ?, cancelled_at = ? WHERE id = ?',
    ended === 'completed' ? at : null,
    ended === 'cancelled' ? at : null,
    id,
  )
}
