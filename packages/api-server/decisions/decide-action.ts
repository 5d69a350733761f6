import { z } from 'zod'
import { BuildNotStarted } from '../builds/start-build.ts'
import { addEvent } from '../conversations/events.ts'
import { settle } from '../notifications/notify.ts'
import { Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import type { Store, Touch } from '../store/store.ts'
import { signedIn } from '../trpc.ts'
import { speak } from '../turns/speak.ts'
import { actionName } from './action-names.ts'
import type { ActionRow } from './actions.ts'
import { executeAction } from './execute-action.ts'
import type { ActionStatus } from './records.ts'

const decisionInput = z.object({
  actionId: z.string(),
  decision: z.enum(['approve', 'revise', 'reject']),
  /** With an approval: the hash of the payload that was on screen. */
  expectedActionHash: z.string().optional(),
  reason: z.string().trim().max(20_000).optional(),
})
type Decision = z.infer<typeof decisionInput>

const STATUS = { approve: 'Executed', revise: 'Revising', reject: 'Rejected' } as const
const WORDS = { approve: 'Approved', revise: 'Changes asked', reject: 'Rejected' }

export const decideAction = signedIn
  .input(decisionInput)
  .mutation(({ ctx, input }): { status: ActionStatus } => {
    const { store, account } = ctx
    const status = STATUS[input.decision]
    try {
      store.write(touch => {
        const action = owned<ActionRow>(store, account.id, 'actions', input.actionId)
        requireDecidable(action, input)
        const result =
          input.decision === 'approve'
            ? executeAction({ services: ctx, accountId: account.id, touch, action })
            : null
        store.run(
          `UPDATE actions SET status = ?, failure = NULL, rejection_reason = ?, result_summary = ?, decided_at = ?
           WHERE id = ?`,
          status,
          (input.decision !== 'approve' && input.reason) || null,
          result,
          store.now().toISOString(),
          action.id,
        )
        settle(store, touch, action.workspace_id, action.id)
        tellConversation(store, touch, action, input, result)
      })
    } catch (cause) {
      // The proposal waits again, and says why.
      if (cause instanceof BuildNotStarted)
        store.write(touch => {
          store.run('UPDATE actions SET failure = ? WHERE id = ?', cause.message, input.actionId)
          touch({ workspaceId: cause.workspaceId, entity: 'action', id: input.actionId })
        })
      throw cause
    }
    return { status }
  })

/** The one place where an approval is held against the payload that it names. */
function requireDecidable(action: ActionRow, { decision, expectedActionHash, reason }: Decision) {
  if (action.status !== 'Pending') throw new Refusal('CONFLICT', 'This was already decided.')
  if (decision === 'approve' && expectedActionHash !== action.action_hash)
    throw new Refusal('CONFLICT', 'This changed since you opened it. Look at it again before you approve.')
  if (decision === 'revise' && !reason) throw new Refusal('BAD_REQUEST', 'Say what should change.')
}

/** The agent learns of the decision and goes on from there; a plain "no" is only noted. */
function tellConversation(
  store: Store,
  touch: Touch,
  action: ActionRow,
  { decision, reason }: Decision,
  result: string | null,
) {
  touch({
    workspaceId: action.workspace_id,
    entity: 'action',
    id: action.id,
    missionId: action.mission_id,
  })
  if (!action.mission_id) return
  const mission = { id: action.mission_id, workspace_id: action.workspace_id }
  const title = `${WORDS[decision]}: ${actionName(action.type)}`
  addEvent(store, mission, { type: 'approval', title, description: reason || result })
  if (decision === 'revise' && action.type === 'approve_initiative_plan')
    store.run(`UPDATE conversations SET stage = 'Discovering' WHERE id = ?`, mission.id)
  if (decision === 'reject') touch({ workspaceId: mission.workspace_id, entity: 'mission', id: mission.id })
  else
    speak(
      store,
      touch,
      mission.id,
      { userId: null, content: reason ? `${title}. ${reason}` : title },
      'decision',
    )
}
