import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { announce, findConnection } from '../integrations/connection.ts'
import { readCatalog } from '../integrations/tool-server/company-server.ts'
import { requireCurrent } from '../store/current.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'
import { definitionOf, findOperation, operationRecord, operationsOf } from './operation.ts'
import type { OperationCatalog, WorkspaceOperation } from './records.ts'

export const listWorkspaceOperations = inWorkspaceById.query(
  ({ ctx: { store, workspace } }): WorkspaceOperation[] =>
    operationsOf(store, workspace.id).map(row => operationRecord(store, row)),
)

export const listWorkspaceOperationCandidates = inWorkspaceById
  .input(z.object({ connectionId: idOf('connections') }))
  .query(async ({ ctx, input }): Promise<OperationCatalog> => {
    const server = findConnection(ctx.store, ctx.workspace.id, 'company-mcp', input.connectionId)
    const { operations } = await readCatalog(ctx, server)
    return {
      connectionRevision: server.revision,
      operations: operations.map(({ contract, schemaHash }) => ({ contract, schemaHash })),
    }
  })

export const disableWorkspaceOperation = inWorkspaceById
  .input(z.object({ operationId: idOf('operations'), expectedVersionId: fieldOf('operations.version_id') }))
  .mutation(({ ctx: { store, workspace }, input }): void =>
    store.write(touch => {
      const row = findOperation(store, workspace.id, input.operationId)
      requireCurrent(row.version_id, input.expectedVersionId)
      store.run(
        'UPDATE operations SET version_id = ?, definition = ? WHERE id = ?',
        randomUUID(),
        JSON.stringify({ ...definitionOf(row), enabled: false }),
        row.id,
      )
      announce(touch, workspace.id)
    }),
  )
