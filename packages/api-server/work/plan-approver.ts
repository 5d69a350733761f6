import { approvePlanAction } from '@quorvane/operating-contracts'
import { canonicalJson } from '../decisions/action-hash.ts'
import { executor } from '../decisions/executor.ts'
import { Refusal } from '../refusal.ts'
import { lockPlan, planTrees } from './plan.ts'

export const planApprover = executor(approvePlanAction, {
  local({ services: { store }, action }, { contract, trees }) {
    const missionId = action.mission_id!
    if (canonicalJson(planTrees(store, missionId)) !== canonicalJson(trees))
      throw new Refusal(
        'CONFLICT',
        'The tasks of this plan changed since it was proposed. Ask for a new proposal.',
      )
    store.run(
      `UPDATE conversations SET contract = ?, outcome = ?, contract_approved_at = ?, stage = 'Executing' WHERE id = ?`,
      JSON.stringify(contract),
      contract.target,
      store.now().toISOString(),
      missionId,
    )
    lockPlan(store, missionId)
    return 'The plan is approved and its tasks are locked.'
  },
  declined({ services: { store }, action }, decision) {
    if (decision === 'revise')
      store.run(`UPDATE conversations SET stage = 'Discovering' WHERE id = ?`, action.mission_id)
  },
})
