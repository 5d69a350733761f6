// What only a Build has besides its conversation: its task, how it ended, and what it has changed.
import type { ConversationRow } from '../conversations/conversation.ts'
import { type Happenings, happened } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { touchConversation } from '../turns/touch-conversation.ts'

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

/** The one place where a Build ends, or is taken up again. */
export function settleBuild(
  store: Store,
  touch: Touch,
  build: ConversationRow,
  became: keyof Happenings['build'],
) {
  const at = store.now().toISOString()
  store.run(
    'UPDATE builds SET completed_at = ?, cancelled_at = ? WHERE id = ?',
    became === 'accepted' ? at : null,
    became === 'cancelled' ? at : null,
    build.id,
  )
  happened(store, touch, 'build', became, build)
  touchConversation(store, touch, build)
}
