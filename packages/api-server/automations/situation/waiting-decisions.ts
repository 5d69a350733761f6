import { actionTitle } from '@quorvane/operating-contracts'
import { type ConversationRow, nameOf } from '../../conversations/conversation.ts'
import { roomOf, routeOf } from '../../conversations/room.ts'
import { AWAITS_REVIEW } from '../../designs/design-job.ts'
import { promptNews } from '../../notifications/prompt-news.ts'
import type { JsonObject } from '../../records.ts'
import { deadlineOf } from '../../social/post.ts'
import type { Store } from '../../store/store.ts'
import { ASKED_AGAIN } from '../../turns/resume-turns.ts'

type Matter = {
  kind: 'question' | 'permission' | 'design' | 'action'
  /** The type of an action, the tool of a prompt, the title of a design. */
  name: string
  content: string
  since: string
  isAskedAgain: 0 | 1
}
type Room = Pick<ConversationRow, 'id' | 'title' | 'objective' | 'subject_id'> & {
  room: ConversationRow['kind'] | null
  runId: string | null
}

/**
 * What stands still until the founder decides, one line each, the longest waiting first. A question that a machine was closed
 * over isn't told to the conversation `own` that is to ask it again: its agent would take it for asked.
 */
export const waitingDecisions = (
  store: Store,
  workspaceId: string,
  own: string | undefined,
  clock: (at: string) => string,
): string[] =>
  store
    .all<Matter & Room>(
      `SELECT w.kind, w.name, w.content, w.since, w.isAskedAgain,
         c.id, c.kind AS room, c.title, c.objective, c.subject_id,
         (SELECT id FROM runs WHERE conversation_id = c.id ORDER BY rowid DESC LIMIT 1) AS runId
       FROM (
         SELECT workspace_id, mission_id AS place, 'action' AS kind, type AS name, payload AS content,
           created_at AS since, 0 AS isAskedAgain FROM actions WHERE status = 'Pending'
         UNION ALL SELECT workspace_id, conversation_id, kind, tool_name, input, created_at, 0
           FROM prompts WHERE answered_at IS NULL
         UNION ALL SELECT p.workspace_id, p.conversation_id, p.kind, p.tool_name, p.input, p.created_at, 1
           FROM ${ASKED_AGAIN} AND p.conversation_id IS NOT ?
         UNION ALL SELECT workspace_id, mission_id, 'design', title, '{}', updated_at, 0
           FROM design_jobs d WHERE ${AWAITS_REVIEW}
       ) w LEFT JOIN conversations c ON c.id = w.place WHERE w.workspace_id = ? ORDER BY w.since LIMIT 40`,
      own ?? null,
      workspaceId,
    )
    .map(row => {
      const place = row.room ? `, for ${linked({ ...row, kind: row.room }, row.runId)}` : ''
      const again = row.isAskedAgain ? ', and asked again as soon as its agent is back at work' : ''
      const until = row.kind === 'action' ? deadlineOf(store, row.name, JSON.parse(row.content), clock) : ''
      return `${matterOf(row)}${place}, since ${clock(row.since)}${again}${until}`
    })

function matterOf({ kind, name, content, ...room }: Matter & Room): string {
  const given = JSON.parse(content) as JsonObject
  if (kind === 'action') return actionTitle(name, given, room.room && nameOf(room))
  if (kind === 'design') return `Design to review: ${name}`
  const { title, body } = promptNews({ asks: kind, toolName: name, input: given }, '')
  return `${title}: ${body}`
}

/** A conversation's name, with its address where the founder's texts may hold one. */
const linked = (row: Parameters<typeof routeOf>[0] & Parameters<typeof nameOf>[0], runId: string | null) =>
  ['mission', 'automation_run'].includes(roomOf(row.kind).entity)
    ? `[${nameOf(row)}](${routeOf(row, runId)})`
    : nameOf(row)
