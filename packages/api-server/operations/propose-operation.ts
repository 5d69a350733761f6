import { operationAction, operationActionSchema } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import type { ActionRow } from '../decisions/actions.ts'
import { type ExecutionRow, executionRecord } from '../decisions/execution.ts'
import { propose } from '../decisions/propose.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'
import { requireFresh } from './operation.ts'
import type { OperationProposal } from './records.ts'

interface PreparationRow {
  id: string
  version_id: string
  document: string
  action_id: string | null
}

/** Puts the prepared operation before the founder; a repeated request finds it there. */
export const proposeWorkspaceOperation = inWorkspaceById
  .input(
    z.object({
      preparationId: idOf('operation_preparations'),
      discussionId: idOf('conversations').optional(),
    }),
  )
  .mutation(({ ctx, input }): void =>
    ctx.store.write(touch => {
      const { store, workspace } = ctx
      const row = store.get<PreparationRow>(
        'SELECT * FROM operation_preparations WHERE workspace_id = ? AND id = ?',
        workspace.id,
        input.preparationId,
      )
      if (!row) throw notFound('review')
      const missionId = input.discussionId
        ? findConversationIn(store, workspace, input.discussionId).id
        : null
      if (row.action_id) return
      const preparation = JSON.parse(row.document)
      requireFresh(store, preparation)
      const action = propose(ctx, touch, { workspaceId: workspace.id, missionId }, operationAction, {
        preparationId: row.id,
        preparationVersionId: row.version_id,
        preparation,
      })
      store.run('UPDATE operation_preparations SET action_id = ? WHERE id = ?', action.id, row.id)
    }),
  )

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
