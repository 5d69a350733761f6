import { IS_OPEN } from '../builds/build-status.ts'
import { BUILDS, endBuild } from '../builds/own-record.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import { touchConversation } from '../turns/touch-conversation.ts'

const WHY = 'The initiative was closed.'

/**
 * Nothing of a closed conversation goes on: its turns, its unfinished Builds, its designs and what it asked of the
 * founder. Answers the executions that devices are to let go of.
 */
export function endWork(store: Store, touch: Touch, conversation: ConversationRow): string[] {
  const { id, workspace_id: workspaceId } = conversation
  const at = store.now().toISOString()
  const ids = (sql: string) => store.all<{ id: string }>(sql, id).map(row => row.id)

  const builds = ids(`SELECT b.id FROM ${BUILDS} WHERE b.initiative_id = ? AND ${IS_OPEN}`)
  const turns = [id, ...builds].flatMap(one => stopTurns(store, touch, one, 'close'))
  for (const build of builds) endBuild(store, build, 'cancelled')

  const proposals = ids(`SELECT id FROM actions WHERE mission_id = ? AND status = 'Pending'`)
  store.run(
    `UPDATE actions SET status = 'Rejected', rejection_reason = ?, decided_at = ?
     WHERE mission_id = ? AND status = 'Pending'`,
    WHY,
    at,
    id,
  )

  const designs = ids(
    `SELECT id FROM design_jobs WHERE mission_id = ? AND status IN ('queued', 'running', 'review')`,
  )
  store.run(
    `UPDATE design_jobs SET status = 'failed', summary = ? WHERE mission_id = ?
     AND status IN ('queued', 'running', 'review')`,
    WHY,
    id,
  )

  settle(store, touch, workspaceId, ...proposals, ...designs)
  touch({ workspaceId, entity: 'action', missionId: id })
  touchConversation(store, touch, conversation)
  return [...turns, ...designs]
}
