// What an approval sets going, by type of action. A type without an entry cannot be approved yet: the action
// stays in the queue and nothing pretends to have happened.
import { z } from 'zod'
import { startBuild } from '../builds/start-build.ts'
import type { Services } from '../context.ts'
import { conversationById } from '../conversations/conversation.ts'
import { checked, Refusal } from '../refusal.ts'
import type { Touch } from '../store/store.ts'
import { applyPlanChange, lockPlan, planChange } from '../work/plan.ts'
import type { ActionRow } from './actions.ts'
import type { ActionType } from './records.ts'

interface Approved {
  services: Services
  accountId: string
  touch: Touch
  action: ActionRow
}
interface Executable {
  payload: z.ZodType
  /** Answers what was done, in words for the ledger. */
  execute(approved: Approved): string
}

const executable = <Payload extends z.ZodType>(
  payload: Payload,
  execute: (approved: Approved, payload: z.output<Payload>) => string,
): Executable => ({
  payload,
  execute: approved => execute(approved, checked(payload, JSON.parse(approved.action.payload))),
})

const planApproval = z.looseObject({
  contract: z.looseObject({ target: z.string(), closeCondition: z.string().nullish() }),
})

const buildProposal = z.looseObject({
  workItemId: z.string().optional(),
  title: z.string(),
  description: z.string().default(''),
  workingDirectory: z.string().nullish(),
})

const EXECUTABLE = new Map<ActionType, Executable>([
  [
    'approve_initiative_plan',
    executable(planApproval, ({ services: { store }, action }, { contract }) => {
      store.run(
        `UPDATE conversations SET contract = ?, contract_approved_at = ?, stage = 'Executing' WHERE id = ?`,
        JSON.stringify({ target: contract.target, closeCondition: contract.closeCondition ?? null }),
        store.now().toISOString(),
        action.mission_id,
      )
      lockPlan(store, action.mission_id!)
      return 'The plan is approved and its tasks are locked.'
    }),
  ],
  [
    'change_initiative_plan',
    executable(planChange, ({ services: { store }, touch, action }, { edits }) => {
      applyPlanChange(store, touch, action, edits)
      return `${edits.length} ${edits.length === 1 ? 'task' : 'tasks'} changed.`
    }),
  ],
  [
    'start_build',
    executable(buildProposal, ({ services, accountId, touch, action }, proposal) => {
      const { workItemId, title, description, workingDirectory } = proposal
      startBuild(services, touch, {
        workspaceId: action.workspace_id,
        accountId,
        title,
        objective: description || title,
        initiative: action.mission_id ? conversationById(services.store, action.mission_id) : null,
        taskId: workItemId ?? null,
        workingDirectory: workingDirectory ?? undefined,
        mustRun: true,
      })
      return 'The Build has started.'
    }),
  ],
])

export const canExecute = (type: ActionType) => EXECUTABLE.has(type)

/** An agent hears at once that its proposal lacks something, not the founder who wants to approve it. */
export const requirePayload = (type: ActionType, payload: unknown) =>
  void checked(EXECUTABLE.get(type)?.payload ?? z.unknown(), payload)

export function executeAction(approved: Approved): string {
  const executable = EXECUTABLE.get(approved.action.type)
  if (!executable)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'This server cannot carry out this kind of action yet, so it stays in your queue. You can still ask for changes or reject it.',
    )
  return executable.execute(approved)
}
