// Builds that wait for the founder's yes follow their task, too.
import { type PayloadOf, startBuildAction } from '@quorvane/operating-contracts'
import type { ActionRow } from '../decisions/action-row.ts'
import { restate } from '../decisions/propose.ts'
import type { Happenings } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'

type TaskChange = Happenings['task']['reworded']
type FolderChange = Happenings['workingFolder']['chosen']

const proposalsWhere = (store: Store, workspaceId: string, field: string, id: string) =>
  store
    .all<ActionRow>(
      `SELECT * FROM actions WHERE workspace_id = ? AND status = 'Pending' AND type = ? AND ${field} = ?`,
      workspaceId,
      startBuildAction.type,
      id,
    )
    .map(action => ({
      ...action,
      payload: JSON.parse(action.payload) as PayloadOf<typeof startBuildAction.type>,
    }))

export const proposalsToBuild = (store: Store, workspaceId: string, taskId: string) =>
  proposalsWhere(store, workspaceId, `payload ->> 'workItemId'`, taskId)

/** One for which another folder was named keeps that. */
export function moveProposals(store: Store, touch: Touch, { id, workspace_id, before, after }: FolderChange) {
  for (const action of proposalsWhere(store, workspace_id, 'mission_id', id))
    if (action.payload.workingDirectory === before)
      restate(store, touch, action, { ...action.payload, workingDirectory: after })
}

export function rewordProposals(store: Store, touch: Touch, { id, workspace_id, after }: TaskChange) {
  const { title, description, outcome, acceptanceCriteria } = after
  const words = { title, description, outcome, acceptanceCriteria }
  for (const action of proposalsToBuild(store, workspace_id, id))
    restate(store, touch, action, { ...action.payload, ...words })
}
