import { randomUUID } from 'node:crypto'
import { changePlanAction, type WorkDocument } from '@quorvane/operating-contracts'
import { beginFreeBuilds } from '../builds/begin-free-builds.ts'
import { canonicalJson } from '../decisions/action-hash.ts'
import { type Approved, executor } from '../decisions/executor.ts'
import { happened } from '../happenings/happening.ts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { saveWork } from './save-work.ts'
import { documentOf, findWorkRow, isDropped } from './work-rows.ts'

/** Nothing was begun while the change waited. */
const goOn = ({ services: { store }, touch, action }: Approved & { touch: Touch }) =>
  beginFreeBuilds(store, touch, action.workspace_id)

const same = (a: unknown, b: unknown) => canonicalJson(a ?? null) === canonicalJson(b ?? null)

const isGone = () => new Refusal('CONFLICT', 'A task of this change is gone. Ask for a new proposal.')

/** Beneath a task that was dropped meanwhile, one would stay open with nobody to build it. */
function requireOpenAbove(store: Store, workspaceId: string, parentId: unknown) {
  const above = parentId ? findWorkRow(store, workspaceId, parentId as string) : undefined
  if (above && isDropped(documentOf(above))) throw isGone()
}

/** What goes elsewhere must have left before the task above it is dropped with all that is still below. */
const archivesLast = <Edit extends { op: string }>(edits: Edit[]) =>
  edits.toSorted((a, b) => Number(a.op === 'archive') - Number(b.op === 'archive'))

/** Applies every edit or none; a task that moved on since the proposal refuses the whole change. */
export const planChanger = executor(changePlanAction, {
  local({ services: { store }, touch, action }, { edits }) {
    const { workspace_id: workspaceId, mission_id: missionId } = action
    const save = (id: string, fields: Partial<WorkDocument>) =>
      saveWork(store, touch, { workspaceId, id, fields, approved: true, by: action.proposer_id })
    for (const edit of archivesLast(edits)) {
      const after = Object.fromEntries(
        Object.entries('changes' in edit ? edit.changes : {}).map(([field, change]) => [field, change.after]),
      )
      requireOpenAbove(store, workspaceId, after.parentId)
      if (edit.op === 'create') {
        const id = randomUUID()
        const task = save(id, { title: edit.title, ...after, missionId })
        const by = action.proposer_id
        happened(store, touch, 'task', 'added', { id, workspace_id: workspaceId, after: task, by })
        continue
      }
      const row = findWorkRow(store, workspaceId, edit.recordId)
      if (!row || row.mission_id !== missionId) throw isGone()
      const current: WorkDocument = documentOf(row)
      if (
        edit.op === 'update' &&
        Object.entries(edit.changes).some(([field, { before }]) => !same(current[field], before))
      )
        throw new Refusal(
          'CONFLICT',
          `“${current.title}” changed since this was proposed. Ask for a new proposal.`,
        )
      // What was finished meanwhile stays finished.
      const status = current.status === 'done' ? 'done' : 'cancelled'
      save(row.id, edit.op === 'archive' ? { archived: true, status } : after)
    }
    return `${edits.length} ${edits.length === 1 ? 'task' : 'tasks'} changed.`
  },
  done: goOn,
  declined: goOn,
})
