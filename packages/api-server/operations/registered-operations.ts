import { randomUUID } from 'node:crypto'
import type { OperationDefinition } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { announce, findConnection } from '../integrations/connection.ts'
import { readCatalog } from '../integrations/tool-server/company-server.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent } from '../store/current.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'
import { definitionOf, findOperation, operationRecord, operationsOf, targetOf } from './operation.ts'
import type { OperationCatalog, WorkspaceOperation } from './records.ts'
import { checkTargetQuery } from './target.ts'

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

const registrationInput = z.object({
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

/** Binds exactly the contract that the founder saw to a query that is known to work. */
export const registerWorkspaceOperation = inWorkspaceById
  .input(z.object({ registration: registrationInput }))
  .mutation(async ({ ctx, input: { registration } }): Promise<void> => {
    const { store, workspace } = ctx
    const { connectionId, key, schemaHash, target } = registration
    const known = () => {
      const row = operationsOf(store, workspace.id).find(
        one => one.connection_id === connectionId && one.key === key,
      )
      if (registration.operationId !== row?.id)
        throw row ? new Refusal('CONFLICT', 'This operation is registered already.') : notFound('operation')
      if (row) requireCurrent(row.version_id, registration.expectedVersionId)
      return row
    }
    known()
    const server = findConnection(store, workspace.id, 'company-mcp', connectionId)
    const database = findConnection(store, workspace.id, 'postgres', target.connectionId)
    requireCurrent(server.revision, registration.connectionRevision)
    const { operations } = await readCatalog(ctx, server)
    const offered = operations.find(operation => operation.contract.key === key)
    if (offered?.schemaHash !== schemaHash)
      throw new Refusal('CONFLICT', 'The tool server changed this operation. Read its contract again.')
    await checkTargetQuery(ctx, database, target.statement)

    store.write(touch => {
      const row = known()
      const versionId = randomUUID()
      const before = row && { query: definitionOf(row).targetQuery, target: targetOf(row) }
      const isSameQuery =
        before?.target.connectionId === target.connectionId && before.target.statement === target.statement
      const definition: OperationDefinition = {
        schemaVersion: 1,
        enabled: true,
        connectionId,
        connectionRevision: server.revision,
        contract: offered.contract,
        tools: { apply: offered.tool },
        schemaHash,
        targetQuery: {
          queryId: before?.query.queryId ?? randomUUID(),
          versionId: isSameQuery ? before!.query.versionId : randomUUID(),
        },
        verifiedAt: store.now().toISOString(),
      }
      const values = {
        version_id: versionId,
        definition: JSON.stringify(definition),
        target: JSON.stringify({ ...target, revision: database.revision }),
      }
      if (row)
        store.run(
          'UPDATE operations SET version_id = ?, definition = ?, target = ? WHERE id = ?',
          ...Object.values(values),
          row.id,
        )
      else
        store.insert('operations', {
          ...values,
          id: randomUUID(),
          workspace_id: workspace.id,
          connection_id: connectionId,
          key,
          created_at: store.now().toISOString(),
        })
      announce(touch, workspace.id)
    })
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
