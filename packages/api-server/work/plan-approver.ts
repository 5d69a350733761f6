import { approvePlanAction } from '@quorvane/operating-contracts'
import { artifactIn } from '../artifacts/artifact-in.ts'
import { executor } from '../decisions/executor.ts'
import { changeInitiative, initiativeOf } from '../initiatives/own-record.ts'
import { Refusal } from '../refusal.ts'
import { canonicalJson } from '../store/canonical-json.ts'
import { lockPlan, planTrees } from './plan.ts'

type Trees = Pick<ReturnType<typeof planTrees>[number], 'rootId' | 'tasksHash'>[]

/** The hash covers all that they ask for; how that is worded for the founder may change with a new version. */
export const sameTasks = (...both: [Trees, Trees]) => {
  const [now, proposed] = both.map(trees =>
    canonicalJson(trees.map(({ rootId, tasksHash }) => [rootId, tasksHash])),
  )
  return now === proposed
}

export const planApprover = executor(approvePlanAction, {
  local({ services: { store }, action, touch }, { contract, plans, trees }) {
    const missionId = action.mission_id!
    for (const { artifactId, title, content } of plans)
      if (artifactIn(store, action.workspace_id, artifactId)?.content !== content)
        throw new Refusal(
          'CONFLICT',
          `“${title}” changed since this plan was proposed. Ask for a new proposal.`,
        )
    if (!sameTasks(planTrees(store, missionId), trees))
      throw new Refusal(
        'CONFLICT',
        'The tasks of this plan changed since it was proposed. Ask for a new proposal.',
      )
    store.run(
      `UPDATE conversations SET outcome = ?, stage = 'Executing' WHERE id = ?`,
      contract.target,
      missionId,
    )
    changeInitiative(
      store,
      { id: missionId, workspace_id: action.workspace_id },
      { contract: JSON.stringify(contract), contract_approved_at: store.now().toISOString() },
    )
    lockPlan(store, missionId)
    touch({ workspaceId: action.workspace_id, entity: 'work_item', missionId })
    return 'The plan is approved and its tasks are locked.'
  },
  declined({ services: { store }, action }, decision) {
    // Work on the plan that was approved before goes on.
    const goesOn = decision === 'reject' && initiativeOf(store, action.mission_id!).contract_approved_at
    store.run(
      'UPDATE conversations SET stage = ? WHERE id = ?',
      goesOn ? 'Executing' : 'Discovering',
      action.mission_id,
    )
  },
})
