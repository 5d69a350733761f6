import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'
import { documentOf, type WorkRow } from '../work/work-rows.ts'
import { workingDirectoriesOf } from '../workspaces/working-directories.ts'
import { rejectedBuilds } from './bug-build.ts'
import type { CaseRow } from './case.ts'

const MOST_OTHERS = 40
const MOST_DROPPED = 10

/**
 * Unfinished work on the product that came of a case, and the latest that came of others: several customers may write
 * about one fault. One conversation may tell of several problems, and a bug that comes back after its Build was
 * accepted is another one.
 */
export function openWorkOf(store: Store, { id, workspace_id }: Pick<CaseRow, 'id' | 'workspace_id'>) {
  const isDone = `(w.status = 'done' OR EXISTS (SELECT 1 FROM builds WHERE task_id = w.id AND completed_at IS NOT NULL))`
  const workOn = (condition: string, order: string, ...values: (string | number)[]) =>
    store.all<WorkRow>(
      `SELECT w.* FROM work_items w WHERE w.workspace_id = ? AND w.is_task AND w.status <> 'cancelled'
       AND ${condition} ORDER BY ${order}`,
      workspace_id,
      ...values,
    )
  const names = (what: string) => `EXISTS (SELECT 1 FROM json_each(w.document, '$.evidence') e WHERE ${what})`
  return {
    own: workOn(`NOT ${isDone} AND ${names(`e.value ->> 'ref' = ?`)}`, 'w.rowid', id),
    /** The customer may still wait to hear of it. */
    done: workOn(`${isDone} AND ${names(`e.value ->> 'ref' = ?`)}`, 'w.rowid', id),
    others: workOn(
      `NOT ${isDone} AND ${names(`e.value ->> 'kind' = 'case'`)} AND NOT ${names(`e.value ->> 'ref' = ?`)}`,
      'w.rowid DESC LIMIT ?',
      id,
      MOST_OTHERS,
    ),
  }
}

/** What customers missed and the founder decided against, the latest first, each with a case that tells why. */
export const droppedWorkOf = (store: Store, workspaceId: string) =>
  store
    .all<WorkRow>(
      `SELECT * FROM work_items w WHERE workspace_id = ? AND status <> 'done' AND (status = 'cancelled' OR w.document ->> 'archived')
       AND EXISTS (SELECT 1 FROM json_each(w.document, '$.evidence') e WHERE e.value ->> 'kind' = 'case')
       ORDER BY updated_at DESC LIMIT ?`,
      workspaceId,
      MOST_DROPPED,
    )
    .map(row => {
      const { title, evidence } = documentOf(row)
      return { title, caseId: evidence.find(({ kind }) => kind === 'case')!.ref }
    })

/** For a run on a case, so that it begins nothing twice. */
export function workOnCases(store: Store, row: CaseRow) {
  const { own, done, others } = openWorkOf(store, row)
  const dropped = droppedWorkOf(store, row.workspace_id)
  const rejected = rejectedBuilds(store, row.workspace_id)
  const folders = workingDirectoriesOf(store, row.workspace_id)
  const named = (work: WorkRow[]) =>
    work.map(one => ({
      workItemId: one.id,
      title: documentOf(one).title,
      buildRejected: rejected.get(one.id),
    }))
  const finished = done.map(one => {
    const { title, completionSummary } = documentOf(one)
    return { title, ...(completionSummary && { result: completionSummary }), at: one.updated_at }
  })
  return {
    ...(own.length && { workThatCameOfIt: named(own) }),
    ...(finished.length && { finishedWorkThatCameOfIt: finished }),
    ...(others.length && { workThatCameOfOtherCases: named(others) }),
    ...(dropped.length && { workThatTheFounderDropped: dropped }),
    ...(folders.length > 1 && { workingDirectories: folders }),
  }
}

/** The latest that the founder began from a case. An abandoned one does nothing for the customer any more. */
export const initiativeOfCase = (store: Store, { id, workspace_id }: Pick<CaseRow, 'id' | 'workspace_id'>) =>
  store.get<ConversationRow>(
    `SELECT c.* FROM links l JOIN conversations c ON c.id = l.conversation_id AND c.stage <> 'Abandoned'
     WHERE l.kind = 'support_case' AND l.ref = ? AND l.workspace_id = ? ORDER BY l.rowid DESC LIMIT 1`,
    id,
    workspace_id,
  )
