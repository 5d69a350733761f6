import { isRevisable } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { settle } from '../notifications/notify.ts'
import { checked, Refusal } from '../refusal.ts'
import { requireCurrent } from '../store/current.ts'
import { owned } from '../store/owned.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import type { Touch } from '../store/store.ts'
import { signedIn } from '../trpc.ts'
import type { ActionRow, Ending } from './action-row.ts'
import { dispatchSoon, queueExecution } from './execution.ts'
import type { ActionStatus, Dispatch } from './records.ts'
import { tellConversation } from './tell-conversation.ts'

const decisionInput = z.object({
  actionId: idOf('actions'),
  decision: z.enum(['approve', 'revise', 'reject']),
  /** With an approval: the hash of the payload that was on screen. */
  expectedActionHash: fieldOf('actions.action_hash').optional(),
  reason: z.string().trim().max(20_000).optional(),
})
type Decision = z.infer<typeof decisionInput> & {
  /** What a no stands for. */
  ending?: Ending
}

export const decideAction = signedIn
  .input(decisionInput)
  .mutation(async ({ ctx, input }): Promise<{ status: ActionStatus; dispatch?: Dispatch }> => {
    const { executionId, status } = decide(ctx, ctx.account.id, input)
    if (!executionId) return { status }
    await dispatchSoon(ctx, executionId)
    const action = ctx.store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', input.actionId)
    const isUnconfirmed = ctx.store.get(
      `SELECT 1 FROM executions WHERE id = ? AND state = 'unconfirmed'`,
      executionId,
    )
    return {
      status: action?.status ?? status,
      dispatch: {
        status: action?.status ?? status,
        resultSummary: action?.result_summary ?? null,
        error: !!isUnconfirmed,
      },
    }
  })

interface Decided {
  status: ActionStatus
  /** What the ledger says of it. */
  result: string | null
  /** The execution that is now to be handed out. */
  executionId?: string
}

/** In a write of its own, or in the one that is under way. */
export function decide(services: Services, accountId: string, input: Decision): Decided {
  const { store } = services
  try {
    return store.write(touch => {
      const waiting = owned<ActionRow>(store, accountId, 'actions', input.actionId)
      requireDecidable(waiting, input)
      const decided =
        input.decision === 'approve'
          ? approve(services, accountId, touch, waiting)
          : {
              status: input.decision === 'revise' ? ('Revising' as const) : ('Rejected' as const),
              result: null,
            }
      const action = store.get<ActionRow>(
        `UPDATE actions SET status = ?, ending = ?, failure = NULL, rejection_reason = ?, result_summary = ?,
         decided_at = ? WHERE id = ? RETURNING *`,
        decided.status,
        input.decision === 'reject' ? (input.ending ?? 'turned down') : null,
        (input.decision !== 'approve' && input.reason) || null,
        decided.result,
        store.now().toISOString(),
        waiting.id,
      )!
      settle(store, touch, action.workspace_id, action.id)
      const executor = services.executors.get(action.type)
      const decision = { services, accountId, action, touch }
      if (input.decision !== 'approve') executor?.declined?.(decision, input.decision)
      else if (executor && 'local' in executor) executor.done?.(decision)
      // What a Build proposed is the Build's to revise, not its initiative's.
      const hearsLater = input.decision === 'reject' || (input.decision === 'revise' && action.proposer_id)
      tellConversation(store, touch, action, {
        what: { approve: 'Approved', revise: 'Changes asked', reject: 'Rejected' }[input.decision],
        text: input.reason || decided.result,
        agent: hearsLater ? 'hears later' : 'executionId' in decided ? 'hears the outcome' : 'goes on',
      })
      return decided
    })
  } catch (cause) {
    // Nothing of it happened: the proposal waits again, and says why.
    if (cause instanceof NotCarriedOut) noteFailure(services, input.actionId, cause)
    throw cause
  }
}

/** The one place where an approval is held against the payload that it names. */
function requireDecidable(action: ActionRow, { decision, expectedActionHash, reason }: Decision) {
  if (action.status !== 'Pending') {
    const why = action.status === 'Superseded' && action.result_summary
    throw new Refusal('CONFLICT', why || 'This was already decided.')
  }
  if (decision === 'approve') requireCurrent(action.action_hash, expectedActionHash)
  if (decision === 'revise' && !isRevisable(action.type))
    throw new Refusal('BAD_REQUEST', 'Only a plan can be sent back for changes. Reject this, and say why.')
  if (decision === 'revise' && !reason) throw new Refusal('BAD_REQUEST', 'Say what should change.')
}

class NotCarriedOut extends Refusal {}

function approve(services: Services, accountId: string, touch: Touch, action: ActionRow): Decided {
  const executor = services.executors.get(action.type)
  if (!executor)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'This server cannot carry out this kind of action, so it stays in your queue. You can still reject it.',
    )
  const payload = checked(executor.definition.payload, JSON.parse(action.payload))
  if ('outside' in executor) {
    executor.check?.({ services, accountId, action }, payload)
    const executionId = queueExecution(services.store, action)
    return { status: 'Approved', result: null, executionId }
  }
  try {
    const result = executor.local({ services, accountId, action, touch }, payload)
    return { status: 'Executed', result }
  } catch (cause) {
    throw cause instanceof Refusal ? new NotCarriedOut(cause.code, cause.message) : cause
  }
}

const noteFailure = ({ store }: Services, actionId: string, { message }: Refusal) =>
  store.write(touch => {
    const action = store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', actionId)!
    store.run('UPDATE actions SET failure = ? WHERE id = ?', message, actionId)
    touch({ workspaceId: action.workspace_id, entity: 'action', id: actionId, missionId: action.mission_id })
  })
