import { randomUUID } from 'node:crypto'
import { GOAL_STATES, goalWorkStatus, workDocument } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { withAdded } from './save-task-tool.ts'
import { saveWork } from './save-work.ts'
import { documentOf, findWorkRow } from './work-rows.ts'

const { title, outcome, completionSummary, evidence } = workDocument.shape

export const saveGoal = agentTool({
  name: 'save_goal',
  description:
    'Frame a goal of this conversation, or move one along by its goalId: its state, the next concrete step, and once it is done what actually happened, with evidence. The founder sees these only once they open “Goals” beside the conversation: name a new one in your reply, and that they can keep or drop it there. Frame one only for a result that matters beyond this turn; leave deferred ones alone. Evidence is added to what is there.',
  input: z.object({
    goalId: idOf('work_items').optional(),
    title: title.min(1).optional(),
    outcome: outcome.optional(),
    state: z.enum(GOAL_STATES).optional(),
    nextStep: z.string().max(2000).optional(),
    completionSummary: completionSummary.optional(),
    evidence: evidence.optional(),
  }),
  run({ services: { store }, touch, conversation }, { goalId, state, nextStep, evidence, ...fields }) {
    const workspaceId = conversation.workspace_id
    const row = goalId ? findWorkRow(store, workspaceId, goalId) : undefined
    const earlier = row && documentOf(row)
    if (goalId && !(earlier?.goal && earlier.missionId === conversation.id)) throw notFound('goal')
    // Nobody would see what is said of it.
    if (earlier?.archived)
      throw new Refusal(
        'CONFLICT',
        'The founder put this goal away. Should they want it again, frame a new one.',
      )
    if (!earlier && !fields.title) throw new Refusal('BAD_REQUEST', 'Name the new goal.')
    const goal = {
      ...(earlier?.goal ?? { state: 'planned' as const, nextStep: '', proposedBy: 'agent', kept: false }),
      ...(state && { state }),
      ...(nextStep !== undefined && { nextStep }),
    }
    const summary = fields.completionSummary ?? earlier?.completionSummary
    if (goal.state === 'done' && !summary?.trim())
      throw new Refusal('BAD_REQUEST', 'Say in completionSummary what actually happened.')
    const id = goalId ?? randomUUID()
    const given = {
      ...fields,
      ...(evidence && { evidence: withAdded(earlier?.evidence ?? [], evidence) }),
      goal,
      status: goalWorkStatus(goal.state),
      missionId: conversation.id,
    }
    saveWork(store, touch, { workspaceId, id, fields: given })
    return { goalId: id }
  },
})
