import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import type { ConversationRow } from './conversation.ts'
import { linksByConversation } from './links.ts'
import type { MissionSummary } from './records.ts'

type BoardRow = ConversationRow & {
  run_status: RunStatus | null
  run_error: string | null
  running_builds: number
  total: number
  done: number
  waiting: number
  blocked: number
  prompts: number
  decisions: number
  last_reply: string | null
}

const OF_MISSION = `work_items t WHERE t.mission_id = c.id AND t.status <> 'cancelled'`

/** Every conversation of the workspace but Builds, the last changed first. */
export function missionBoard(store: Store, workspaceId: string): MissionSummary[] {
  const rows = store.all<BoardRow>(
    `SELECT c.*, r.status AS run_status, r.error AS run_error,
       (SELECT count(*) FROM conversations b JOIN runs br ON br.conversation_id = b.id AND br.finished_at IS NULL
         WHERE b.initiative_id = c.id) AS running_builds,
       (SELECT count(*) FROM ${OF_MISSION}) AS total,
       (SELECT count(*) FROM ${OF_MISSION} AND t.status = 'done') AS done,
       (SELECT count(*) FROM ${OF_MISSION} AND t.status = 'in_review') AS waiting,
       (SELECT count(*) FROM ${OF_MISSION} AND t.status = 'blocked') AS blocked,
       (SELECT count(*) FROM prompts p WHERE p.conversation_id = c.id AND p.answered_at IS NULL) AS prompts,
       (SELECT count(*) FROM actions a WHERE a.mission_id = c.id AND a.status = 'Pending') AS decisions,
       (SELECT substr(m.content, 1, 300) FROM messages m WHERE m.conversation_id = c.id AND m.role = 'Agent'
         ORDER BY m.created_at DESC LIMIT 1) AS last_reply
     FROM conversations c LEFT JOIN runs r ON r.rowid =
       (SELECT rowid FROM runs WHERE conversation_id = c.id ORDER BY created_at DESC, rowid DESC LIMIT 1)
     WHERE c.workspace_id = ? AND c.kind = 'mission' ORDER BY c.updated_at DESC, c.rowid DESC`,
    workspaceId,
  )
  const links = linksByConversation(store, workspaceId)
  return rows.map(row => ({
    id: row.id,
    title: row.title,
    objective: row.objective,
    outcome: row.outcome,
    stage: row.stage,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    summary: row.summary,
    surface: row.surface,
    intakeCompletedAt: row.intake_completed_at,
    latestRun: row.run_status && { status: row.run_status, errorMessage: row.run_error },
    runningBuilds: row.running_builds,
    tasks: row.total
      ? { total: row.total, done: row.done, waiting: row.waiting, blocked: row.blocked }
      : null,
    pendingPrompts: row.prompts,
    pendingDecisions: row.decisions,
    lastReply: row.last_reply,
    links: links.get(row.id) ?? [],
  }))
}
