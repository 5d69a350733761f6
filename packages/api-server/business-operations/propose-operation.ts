import { type OperationAction, operationAction, operationActionSchema } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { findConversationIn } from '../conversations/conversation.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { type ExecutionRow, executionRecord } from '../decisions/execution.ts'
import { propose, replace } from '../decisions/propose.ts'
import { waitingOf } from '../decisions/waiting.ts'
import { checked, notFound, Refusal } from '../refusal.ts'
import { canonicalJson } from '../store/canonical-json.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import type { Touch } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import { findOperation, requireFresh } from './operation.ts'
import { prepareOperation } from './prepare-operation.ts'
import type { OperationProposal } from './records.ts'

interface PreparationRow {
  id: string
  version_id: string
  document: string
  action_id: string | null
}

export const proposeWorkspaceOperation = inWorkspaceById
  .input(
    z.object({
      preparationId: idOf('operation_preparations'),
      discussionId: idOf('conversations').optional(),
    }),
  )
  .mutation(({ ctx, input: { preparationId, discussionId } }): void =>
    ctx.store.write(touch => {
      const { store, workspace } = ctx
      const missionId = discussionId ? findConversationIn(store, workspace, discussionId).id : null
      proposeOperation(ctx, touch, { workspaceId: workspace.id, missionId }, preparationId)
    }),
  )

/**
 * Asks for the same once more, on the record as it is now: in the place of a proposal that went out of date, or after one
 * that was approved and changed nothing.
 */
export const renewOperationProposal = inWorkspaceById
  .input(z.object({ actionId: idOf('actions') }))
  .mutation(async ({ ctx, input }): Promise<void> => {
    const { store, workspace } = ctx
    const undone = () => {
      const action = owned<ActionRow>(store, ctx.account.id, 'actions', input.actionId)
      if (action.status !== 'Pending' && action.status !== 'Failed')
        throw new Refusal('CONFLICT', 'This was already decided.')
      return action
    }
    const { preparation } = checked(operationActionSchema, JSON.parse(undone().payload))
    const { operationId, arguments: given } = preparation
    const { version_id: versionId } = findOperation(store, workspace.id, operationId)
    const renewed = await prepareOperation(ctx, workspace.id, { operationId, versionId, arguments: given })
    store.write(touch => {
      const action = undone()
      const isSame = (other: OperationAction) =>
        other.preparation.operationId === operationId &&
        canonicalJson(other.preparation.arguments) === canonicalJson(given)
      // Of one that failed a press too many may have asked already.
      const asked = waitingOf(store, workspace.id, operationAction).filter(
        ({ id, payload }) => id === action.id || isSame(payload),
      )
      replace(store, touch, workspace.id, asked)
      const place = { workspaceId: workspace.id, missionId: action.mission_id }
      proposeOperation(ctx, touch, place, renewed.preparationId)
    })
  })

/** Puts the prepared operation before the founder; a repeated request finds it there. */
export function proposeOperation(
  services: Services,
  touch: Touch,
  place: { workspaceId: string; missionId: string | null },
  preparationId: string,
): { actionId: string } {
  const { store } = services
  const row = store.get<PreparationRow>(
    'SELECT * FROM operation_preparations WHERE workspace_id = ? AND id = ?',
    place.workspaceId,
    preparationId,
  )
  if (!row) throw notFound('review')
  if (row.action_id) return { actionId: row.action_id }
  const preparation = JSON.parse(row.document)
  requireFresh(store, preparation)
  const action = propose(services, touch, place, operationAction, {
    preparationId: row.id,
    preparationVersionId: row.version_id,
    preparation,
  })
  store.run('UPDATE operation_preparations SET action_id = ? WHERE id = ?', action.id, row.id)
  return { actionId: action.id }
}

const MOST_PROPOSALS = 100

/** The newest first. */
export const listWorkspaceOperationActions = inWorkspaceById.query(
  ({ ctx: { store, workspace, executors } }): { items: OperationProposal[]; executionEnabled: boolean } => ({
    items: store
      .all<ActionRow>(
        'SELECT * FROM actions WHERE workspace_id = ? AND type = ? ORDER BY rowid DESC LIMIT ?',
        workspace.id,
        operationAction.type,
        MOST_PROPOSALS,
      )
      .map(action => {
        const payload = operationActionSchema.safeParse(JSON.parse(action.payload))
        const execution = store.get<ExecutionRow>('SELECT * FROM executions WHERE action_id = ?', action.id)
        return {
          id: action.id,
          actionHash: action.action_hash,
          status: action.status,
          preview: payload.success ? { preparation: payload.data.preparation } : null,
          execution: execution ? executionRecord(execution) : null,
        }
      }),
    executionEnabled: executors.has(operationAction.type),
  }),
)
