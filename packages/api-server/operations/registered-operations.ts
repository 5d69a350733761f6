import { z } from 'zod'
import { Refusal } from '../refusal.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { OperationCatalog, WorkspaceOperation } from './records.ts'

const later = () => new Refusal('PRECONDITION_FAILED', 'Operations can’t be registered yet.')

export const listWorkspaceOperations = inWorkspaceById.query((): WorkspaceOperation[] => [])

export const listWorkspaceOperationCandidates = inWorkspaceById
  .input(z.object({ connectionId: idOf('connections') }))
  .query(async (): Promise<OperationCatalog> => {
    throw later()
  })

const registration = z.object({
  connectionId: idOf('connections'),
  connectionRevision: z.string().max(64),
  key: z.string().max(64),
  schemaHash: z.string().max(64),
  target: z.object({
    connectionId: idOf('connections'),
    statement: z.string().max(65_536),
  }),
  /** Both exactly when the contract is registered already. */
  operationId: idOf('operations').optional(),
  expectedVersionId: fieldOf('operations.version_id').optional(),
})

export const registerWorkspaceOperation = inWorkspaceById
  .input(z.object({ registration }))
  .mutation(async (): Promise<void> => {
    throw later()
  })

export const disableWorkspaceOperation = inWorkspaceById
  .input(z.object({ operationId: idOf('operations'), expectedVersionId: fieldOf('operations.version_id') }))
  .mutation((): void => {
    throw later()
  })
