import { randomUUID } from 'node:crypto'
import {
  approvePlanAction,
  changePlanAction,
  type PayloadOf,
  type WorkDocument,
} from '@quorvane/operating-contracts'
import { beginFreeBuilds } from '../builds/begin-free-builds.ts'
import { type Approved, executor } from '../decisions/executor.ts'
import { waitingOf } from '../decisions/waiting.ts'
import { happened } from '../happenings/happening.ts'
import { Refusal } from '../refusal.ts'
import { canonicalJson } from '../store/canonical-json.ts'
import type { Store, Touch } from '../store/store.ts'
import { archivedWith } from './archived-with.ts'
import { withIds } from './named-tasks.ts'
import { planTrees } from './plan.ts'
import { sameTasks } from './plan-approver.ts'
import { saveWork } from './save-work.ts'
import { taskNames } from './task-words.ts'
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

type Edit = PayloadOf<typeof changePlanAction.type>['edits'][number]
type Archive = Extract<Edit, { op: 'archive' }>

const changedSince = (title: string) =>
  new Refusal('CONFLICT', `“${title}” changed since this was proposed. Ask for a new proposal.`)

/** The founder read the name of each task that goes: no other stands below them by now, and none of those went elsewhere. */
function requireNamed(store: Store, missionId: string, archives: Archive[]) {
  const named = new Map(archives.map(edit => [edit.recordId, edit]))
  for (const { id, goesWith } of archivedWith(store, missionId, [...named.keys()])) {
    const edit = named.get(id)
    if (!edit || (edit.goesWith && edit.goesWith !== goesWith)) throw changedSince(taskNames(store)(id))
  }
}

/** Applies every edit or none; a task that moved on since the proposal refuses the whole change. */
export const planChanger = executor(changePlanAction, {
  local({ services: { store }, touch, action }, { edits }) {
    const { workspace_id: workspaceId, mission_id: missionId } = action
    const save = (id: string, fields: Partial<WorkDocument>) =>
      saveWork(store, touch, { workspaceId, id, fields, approved: true, by: action.proposer_id })
    const current = (id: string): WorkDocument => {
      const row = findWorkRow(store, workspaceId, id)
      if (!row || row.mission_id !== missionId) throw isGone()
      return documentOf(row)
    }
    const archives: Archive[] = []
    const built: string[] = []
    const created = new Map<string, string>()
    for (const edit of edits) {
      if (edit.op === 'archive') {
        archives.push(edit)
        continue
      }
      const after: Partial<WorkDocument> = withIds(
        Object.fromEntries(Object.entries(edit.changes).map(([field, change]) => [field, change.after])),
        created,
      )
      requireOpenAbove(store, workspaceId, after.parentId)
      if (edit.op === 'create') {
        const id = randomUUID()
        created.set(edit.title, id)
        const task = save(id, { title: edit.title, ...after, missionId })
        const by = action.proposer_id
        happened(store, touch, 'task', 'added', { id, workspace_id: workspaceId, after: task, by })
        continue
      }
      const earlier = current(edit.recordId)
      if (Object.entries(edit.changes).some(([field, { before }]) => !same(earlier[field], before)))
        throw changedSince(earlier.title)
      const { status, executor, title } = save(edit.recordId, after)
      if (status === 'done' && executor !== 'founder') built.push(title)
    }
    // Last: what goes elsewhere has left by now. What stands below a task goes with it.
    requireNamed(store, missionId!, archives)
    for (const { recordId } of archives) {
      const { archived, status } = current(recordId)
      // What was finished meanwhile stays finished.
      if (!archived) save(recordId, { archived: true, status: status === 'done' ? 'done' : 'cancelled' })
    }
    const isOutdated = waitingOf(store, workspaceId, approvePlanAction).some(
      plan => plan.mission_id === missionId && !sameTasks(planTrees(store, missionId!), plan.payload.trees),
    )
    return [
      `${edits.length} ${edits.length === 1 ? 'task' : 'tasks'} changed.`,
      ...(built.length ? [`Marked done, so no Build begins for it: ${built.join(', ')}.`] : []),
      ...(isOutdated ? ['The plan that waits for a decision needs a new proposal now.'] : []),
    ].join(' ')
  },
  done: goOn,
  declined: goOn,
})
