import { z } from 'zod'
import { Refusal } from '../refusal.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { OperationProposal, PreparedOperation } from './records.ts'

const later = () => new Refusal('PRECONDITION_FAILED', 'Operations can’t be prepared yet.')

export const listWorkspaceOperationActions = inWorkspaceById.query(
  (): { items: OperationProposal[]; executionEnabled: boolean } => ({ items: [], executionEnabled: false }),
)

export const prepareWorkspaceOperation = inWorkspaceById
  .input(
    z.object({
      operationId: idOf('operations'),
      versionId: fieldOf('operations.version_id'),
      arguments: z.record(z.string(), z.unknown()),
    }),
  )
  .mutation(async (): Promise<PreparedOperation> => {
    throw later()
  })

export const proposeWorkspaceOperation = inWorkspaceById
  .input(
    z.object({
      preparationId: idOf('operation_preparations'),
      discussionId: idOf('conversations').optional(),
    }),
  )
  .mutation((): void => {
    throw later()
  })
