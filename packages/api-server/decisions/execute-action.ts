// What an approval sets going, by type of action. A type without an entry cannot be approved yet: the action
// stays in the queue and nothing pretends to have happened.
import { z } from 'zod'
import { startBuild } from '../builds/start-build.ts'
import type { Services } from '../context.ts'
import { conversationById } from '../missions/conversation.ts'
import { Refusal } from '../refusal.ts'
import type { Touch } from '../store/store.ts'
import { applyPlanChange, lockPlan } from '../work/plan.ts'
import type { ActionRow } from './actions.ts'
import type { ActionType } from './records.ts'

interface Approved {
  services: Services
  accountId: string
  touch: Touch
  action: ActionRow
  payload: unknown
}
/** Answers what was done, in words for the ledger. */
type Execute = (approved: Approved) => string

const planApproval = z.looseObject({
  contract: z.looseObject({ target: z.string(), closeCondition: z.string().nullish() }),
})

const buildProposal = z.looseObject({
  workItemId: z.string().optional(),
  title: z.string(),
  description: z.string().default(''),
  workingDirectory: z.string().nullish(),
})

const EXECUTE: { [type in ActionType]?: Execute } = {
  approve_initiative_plan({ services: { store }, action, payload }) {
    const { contract } = planApproval.parse(payload)
    store.run(
      `UPDATE conversations SET contract = ?, contract_approved_at = ?, stage = 'Executing' WHERE id = ?`,
      JSON.stringify({ target: contract.target, closeCondition: contract.closeCondition ?? null }),
      store.now().toISOString(),
      action.mission_id,
    )
    lockPlan(store, action.mission_id!)
    return 'The plan is approved and its tasks are locked.'
  },

  change_initiative_plan({ services: { store }, touch, action, payload }) {
    const changed = applyPlanChange(store, touch, action, payload)
    return `${changed} ${changed === 1 ? 'task' : 'tasks'} changed.`
  },

  start_build({ services, accountId, touch, action, payload }) {
    const { workItemId, title, description, workingDirectory } = buildProposal.parse(payload)
    const mission = action.mission_id ? conversationById(services.store, action.mission_id) : null
    startBuild(services, touch, {
      workspaceId: action.workspace_id,
      accountId,
      title,
      objective: description || title,
      initiative: mission,
      taskId: workItemId ?? null,
      workingDirectory: workingDirectory ?? undefined,
      mustRun: true,
    })
    return 'The Build has started.'
  },
}

export const canExecute = (type: ActionType) => type in EXECUTE

export function executeAction(approved: Approved): string {
  const execute = EXECUTE[approved.action.type]
  if (!execute)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'This server cannot carry out this kind of action yet, so it stays in your queue. You can still ask for changes or reject it.',
    )
  return execute(approved)
}
