import { z } from 'zod'
import { addEvent } from '../conversations/events.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { changeInitiative, initiativeOf } from './own-record.ts'

/** Only an approved plan is carried out. */
const AFTER_APPROVAL = new Set(['Executing', 'Verifying', 'RollingOut'])

export const updateInitiative = agentTool({
  name: 'update_initiative',
  description:
    'Keep the initiative’s own record true: its title, a one-line summary, what it leaves out, how far it is, and at the end the closing review. Only the founder approves, resolves or abandons it.',
  input: z.object({
    title: z.string().trim().min(1).max(300).optional(),
    summary: z.string().max(2000).optional(),
    nonGoals: z.array(z.string()).max(50).optional(),
    stage: z.enum(['Discovering', 'Proposed', 'Executing', 'Verifying', 'RollingOut']).optional(),
    closingReview: z
      .object({
        summary: z.string(),
        answers: z.array(
          z.object({
            question: z.enum(['outcome', 'delivered', 'released', 'measured', 'recurring', 'followups']),
            status: z.enum(['met', 'not_met', 'unclear']),
            evidence: z.string(),
          }),
        ),
        founderSteps: z.array(z.string()),
        artifactId: idOf('artifacts'),
      })
      .optional(),
  }),
  run({ services: { store }, conversation }, { title, summary, nonGoals, stage, closingReview }) {
    if (stage && AFTER_APPROVAL.has(stage) && !initiativeOf(store, conversation.id).contract_approved_at)
      throw new Refusal(
        'PRECONDITION_FAILED',
        'The founder has not approved a plan yet. Propose it first; the initiative goes on from there.',
      )
    store.run(
      `UPDATE conversations SET title = ifnull(?, title), summary = ifnull(?, summary), stage = ifnull(?, stage)
       WHERE id = ?`,
      title ?? null,
      summary ?? null,
      stage ?? null,
      conversation.id,
    )
    changeInitiative(store, conversation, {
      ...(nonGoals && { non_goals: JSON.stringify(nonGoals) }),
      ...(closingReview && { closing_review: JSON.stringify(closingReview) }),
    })
    if (closingReview)
      addEvent(store, conversation, {
        type: 'closing_review',
        title: 'Closing review',
        description: closingReview.summary,
        resourceType: 'closing_review',
        resourceId: closingReview.artifactId,
      })
  },
})
