import { type ConversationRow, nameOf } from '../conversations/conversation.ts'
import { queuedOf } from '../conversations/queue.ts'
import { toldOf } from '../conversations/transcript.ts'
import { openPromptsOf } from '../decisions/prompts.ts'
import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import { currentRun } from '../turns/current-run.ts'
import { FOLDER_GONE } from '../turns/run.ts'
import { designOf } from './build-design.ts'
import { buildStatus, IS_OPEN, LATEST_RUN } from './build-status.ts'
import { waitsFor } from './may-begin.ts'
import { BUILDS, type BuildRow, buildById } from './own-record.ts'
import type { BuildAgent, BuildSessionRecord, BuildSessionSummary } from './records.ts'
import { workingDiff } from './working-diff.ts'

type SummaryRow = Pick<
  BuildRow,
  | 'id'
  | 'title'
  | 'objective'
  | 'working_directory'
  | 'engine'
  | 'completed_at'
  | 'cancelled_at'
  | 'updated_at'
  | 'initiative_id'
> & {
  initiative_title: string | null
  initiative_objective: string | null
  run_status: RunStatus | null
  error: string | null
}

/** Without the diffs, which may be large and which no list shows. */
const SUMMARIES = `SELECT b.id, b.title, b.objective,
    b.working_directory, b.engine, own.completed_at, own.cancelled_at, b.updated_at,
    b.initiative_id, i.title AS initiative_title, i.objective AS initiative_objective, ${LATEST_RUN},
    (SELECT error FROM runs r WHERE r.conversation_id = b.id ORDER BY r.rowid DESC LIMIT 1) AS error
  FROM ${BUILDS} LEFT JOIN conversations i ON i.id = b.initiative_id`

export const listBuilds = (store: Store, workspaceId: string, completed: boolean): BuildSessionSummary[] =>
  store
    .all<SummaryRow>(
      `${SUMMARIES} WHERE b.workspace_id = ? AND (${IS_OPEN}) = ? ORDER BY b.changed DESC`,
      workspaceId,
      completed ? 0 : 1,
    )
    .map(buildSummary)

const buildSummary = (row: SummaryRow): BuildSessionSummary => ({
  id: row.id,
  title: nameOf(row),
  workingDirectory: row.working_directory,
  engine: row.engine,
  status: buildStatus(row),
  failure: row.error,
  updatedAt: row.updated_at,
  initiative: row.initiative_id
    ? {
        id: row.initiative_id,
        title: nameOf({ title: row.initiative_title, objective: row.initiative_objective! }),
      }
    : null,
})

const needsFolder = (store: Store, runId: string) =>
  !!store.get('SELECT 1 FROM runs WHERE id = ? AND exit_reason = ?', runId, FOLDER_GONE)

export function buildRecord(store: Store, row: ConversationRow, knownUntil?: string): BuildSessionRecord {
  const { id } = row
  const run = currentRun(store, id)
  const design = designOf(store, id)
  return {
    ...buildSummary(store.get<SummaryRow>(`${SUMMARIES} WHERE b.id = ?`, id)!),
    objective: row.objective,
    runStatus: run?.status ?? null,
    runFailure:
      run?.status === 'Failed'
        ? { message: run.errorMessage ?? '', at: run.finishedAt, needsFolder: needsFolder(store, run.id) }
        : null,
    waitsFor: waitsFor(store, buildById(store, id)),
    engineOptions: { model: row.model, effort: row.effort },
    ...toldOf(store, id, knownUntil),
    design: design ? { id: design.ref, title: design.title ?? '' } : null,
    ...workingDiff(store, id, knownUntil),
    pendingPrompts: openPromptsOf(store, id),
    queued: queuedOf(store, id),
    activity: JSON.parse(row.activity) as BuildAgent[],
  }
}
