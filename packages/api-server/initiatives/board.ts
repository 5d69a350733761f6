import { buildsAwaitingReply } from '../builds/initiative-builds.ts'
import { unfinishedBefore } from '../builds/may-begin.ts'
import { openBuildOf } from '../builds/one-at-a-time.ts'
import { nameOf } from '../conversations/conversation.ts'
import { linksByConversation } from '../conversations/links.ts'
import type { MissionLink } from '../conversations/records.ts'
import { surfaceOf } from '../conversations/room.ts'
import { IS_DISCUSSION } from '../discussions/discussion.ts'
import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import { firstLine } from '../turns/last-reply.ts'
import { IS_INITIATIVE } from './own-record.ts'
import type { MissionSummary, TaskProgress } from './records.ts'

type BoardRow = Omit<
  MissionSummary,
  'latestRun' | 'links' | 'designJobs' | 'surface' | 'ownTasks' | 'tasksInReview'
> & {
  kind: string
  runStatus: RunStatus | null
  runError: string | null
}

/**
 * “Posters are up, let’s wait and see who calls.” The founder spoke in the latest turn, nobody asked anything there, and
 * nothing but talk came since it began: no document, no try to set a Build going, which fails where that stands stopped, no
 * work on an agent’s task, no proposal or decision, and no end of a Build’s turn.
 */
const RESTS_AS_AGREED = `r.status = 'Completed'
  AND EXISTS (SELECT 1 FROM messages WHERE run_id = r.id AND user_id IS NOT NULL)
  AND NOT EXISTS (SELECT 1 FROM messages WHERE run_id = r.id AND instr(content, '?'))
  AND NOT EXISTS (SELECT 1 FROM conversation_events WHERE conversation_id = c.id AND told_at > r.created_at
    AND (resource_type = 'artifact' OR tool_name IN ('quorvane/propose_build', 'quorvane/pass_on_answer')))
  AND NOT EXISTS (SELECT 1 FROM work_items WHERE mission_id = c.id AND is_task = 1 AND updated_at > r.created_at
    AND document ->> 'executor' IS NOT 'founder')
  AND NOT EXISTS (SELECT 1 FROM actions WHERE mission_id = c.id AND ifnull(decided_at, created_at) > r.created_at)
  AND NOT EXISTS (SELECT 1 FROM conversations b JOIN runs own ON own.conversation_id = b.id
    WHERE b.initiative_id = c.id AND own.finished_at > r.created_at)`

/** Initiatives, and the talks around them that readers tell apart by surface; the last changed first. */
export function missionBoard(store: Store, workspaceId: string): MissionSummary[] {
  const rows = store.all<BoardRow>(
    `SELECT c.id, c.title, c.objective, c.outcome, c.stage, c.created_at AS createdAt, c.updated_at AS updatedAt,
       c.summary, c.kind, i.completed_at AS intakeCompletedAt, r.status AS runStatus, r.error AS runError,
       (SELECT substr(m.content, 1, 300) FROM messages m WHERE m.conversation_id = c.id AND m.role = 'Agent'
         ORDER BY m.rowid DESC LIMIT 1) AS lastReply,
       iif(${RESTS_AS_AGREED}, r.created_at, NULL) AS restsSince
     FROM conversations c LEFT JOIN completed_intakes i ON i.id = c.id LEFT JOIN runs r ON r.rowid =
       (SELECT rowid FROM runs WHERE conversation_id = c.id ORDER BY rowid DESC LIMIT 1)
     WHERE c.workspace_id = ? AND (${IS_INITIATIVE} OR ${IS_DISCUSSION}) ORDER BY c.changed DESC`,
    workspaceId,
  )
  // Few initiatives have any of these, so they are counted once for the workspace instead of once a row.
  const builds = count(
    store,
    `SELECT b.initiative_id AS id, count(*) AS count FROM runs r JOIN conversations b ON b.id = r.conversation_id
     WHERE r.workspace_id = ? AND r.finished_at IS NULL AND r.status <> 'AwaitingInput' AND b.initiative_id IS NOT NULL
     GROUP BY 1`,
    workspaceId,
  )
  const prompts = count(
    store,
    `SELECT ifnull(c.initiative_id, c.id) AS id, count(*) AS count FROM prompts p
       JOIN conversations c ON c.id = p.conversation_id
     WHERE p.workspace_id = ? AND p.answered_at IS NULL GROUP BY 1`,
    workspaceId,
  )
  const decisions = count(
    store,
    `SELECT mission_id AS id, count(*) AS count FROM actions
     WHERE workspace_id = ? AND status = 'Pending' GROUP BY 1`,
    workspaceId,
  )
  const asking = buildsAwaitingReply(store, workspaceId)
  const tasks = taskProgress(store, workspaceId)
  const own = ownTasks(store, workspaceId)
  const inReview = tasksWhere(store, workspaceId, `status = 'in_review'`)
  const links = linksByConversation(store, workspaceId)
  return rows.map(row => ({
    id: row.id,
    title: nameOf(row),
    objective: row.objective,
    outcome: row.outcome,
    stage: row.stage,
    createdAt: row.createdAt,
    updatedAt: row.updatedAt,
    summary: row.summary,
    surface: surfaceOf(row.kind),
    intakeCompletedAt: row.intakeCompletedAt,
    latestRun: row.runStatus && { status: row.runStatus, errorMessage: row.runError },
    restsSince: row.restsSince,
    runningBuilds: builds.get(row.id) ?? 0,
    buildsAwaitingReply: asking
      .filter(build => build.initiative_id === row.id)
      .map(build => ({ id: build.id, title: nameOf(build) })),
    tasks: tasks.get(row.id) ?? null,
    ownTasks: namedIn(row, own),
    tasksInReview: namedIn(row, inReview).map(task => ({
      ...task,
      buildId: openBuildOf(store, task.id) ?? null,
    })),
    pendingPrompts: prompts.get(row.id) ?? 0,
    pendingDecisions: decisions.get(row.id) ?? 0,
    lastReply: row.lastReply && firstLine(row.lastReply),
    links: links.get(row.id) ?? [],
    designJobs: designJobs(links.get(row.id) ?? []),
  }))
}

const designJobs = (links: MissionLink[]) =>
  links
    .filter(link => link.kind === 'design_request')
    .map(({ ref, title, metadata }) => ({
      jobId: ref,
      title: title ?? '',
      status: String(metadata.status),
      summary: metadata.summary as string | null,
    }))

const count = (store: Store, sql: string, workspaceId: string) =>
  new Map(store.all<{ id: string; count: number }>(sql, workspaceId).map(row => [row.id, row.count]))

function taskProgress(store: Store, workspaceId: string): Map<string, TaskProgress> {
  const rows = store.all<TaskProgress & { id: string }>(
    `SELECT mission_id AS id, count(*) AS total, sum(status = 'done') AS done, sum(status = 'in_review') AS waiting,
       sum(status = 'blocked') AS blocked
     FROM work_items WHERE workspace_id = ? AND is_task = 1 AND mission_id IS NOT NULL AND status <> 'cancelled'
     GROUP BY mission_id`,
    workspaceId,
  )
  return new Map(rows.map(({ id, ...progress }) => [id, progress]))
}

interface NamedTask {
  id: string
  title: string
  missionId: string | null
}

const tasksWhere = (store: Store, workspaceId: string, condition: string) =>
  store.all<NamedTask>(
    `SELECT id, document ->> 'title' AS title, mission_id AS missionId FROM work_items
     WHERE workspace_id = ? AND is_task = 1 AND ${condition} ORDER BY rowid`,
    workspaceId,
  )

const namedIn = (mission: { id: string }, tasks: NamedTask[]) =>
  tasks.filter(({ missionId }) => missionId === mission.id).map(({ id, title }) => ({ id, title }))

/** What approved plans leave to the founder, as soon as nothing before it is unfinished. */
const ownTasks = (store: Store, workspaceId: string) =>
  tasksWhere(
    store,
    workspaceId,
    `locked = 1 AND status IN ('backlog', 'ready', 'in_progress') AND document ->> 'executor' = 'founder'`,
  ).filter(({ id }) => !unfinishedBefore(store, id).length)
