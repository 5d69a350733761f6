// Binds exactly the contract that the founder saw to a query that is known to work.
import { randomUUID } from 'node:crypto'
import type { OperationDefinition } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { announce, type ConnectionRow, findConnection } from '../integrations/connection.ts'
import type { OfferedOperation } from '../integrations/tool-server/catalog.ts'
import { readCatalog } from '../integrations/tool-server/company-server.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent } from '../store/current.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import { definitionOf, type OperationRow, operationsOf, targetOf } from './operation.ts'
import { checkTargetQuery } from './target.ts'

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
type Registration = z.infer<typeof registrationInput>

export const registerWorkspaceOperation = inWorkspaceById
  .input(z.object({ registration: registrationInput }))
  .mutation(async ({ ctx, input: { registration } }): Promise<void> => {
    const { store, workspace } = ctx
    const { server, database } = basis(store, workspace.id, registration)
    const { operations } = await readCatalog(ctx, server)
    const offered = operations.find(({ contract }) => contract.key === registration.key)
    if (offered?.schemaHash !== registration.schemaHash)
      throw new Refusal('CONFLICT', 'The tool server changed this operation. Read its contract again.')
    await checkTargetQuery(ctx, database, registration.target.statement)
    store.write(touch => {
      const { known, ...now } = basis(store, workspace.id, registration)
      requireCurrent(now.database.revision, database.revision)
      save(store, workspace.id, registration, { known, server, database, offered })
      announce(touch, workspace.id)
    })
  })

/** What the founder's registration starts from, as long as it is what was on screen. */
function basis(store: Store, workspaceId: string, registration: Registration) {
  const { connectionId, connectionRevision, key, target, operationId, expectedVersionId } = registration
  const known = operationsOf(store, workspaceId).find(
    one => one.connection_id === connectionId && one.key === key,
  )
  if (operationId !== known?.id)
    throw known ? new Refusal('CONFLICT', 'This operation is registered already.') : notFound('operation')
  if (known) requireCurrent(known.version_id, expectedVersionId)
  const server = findConnection(store, workspaceId, 'company-mcp', connectionId)
  requireCurrent(server.revision, connectionRevision)
  return { known, server, database: findConnection(store, workspaceId, 'postgres', target.connectionId) }
}

interface Verified {
  known: OperationRow | undefined
  server: ConnectionRow
  database: ConnectionRow
  offered: OfferedOperation
}

function save(
  store: Store,
  workspaceId: string,
  { target }: Registration,
  { known, server, database, offered }: Verified,
) {
  const query = known && definitionOf(known).targetQuery
  const earlier = known && targetOf(known)
  const isSameQuery = earlier?.connectionId === target.connectionId && earlier.statement === target.statement
  const now = store.now().toISOString()
  const definition: OperationDefinition = {
    schemaVersion: 1,
    enabled: true,
    connectionId: server.id,
    connectionRevision: server.revision,
    contract: offered.contract,
    tools: { apply: offered.tool },
    schemaHash: offered.schemaHash,
    targetQuery: {
      queryId: query?.queryId ?? randomUUID(),
      versionId: query && isSameQuery ? query.versionId : randomUUID(),
    },
    verifiedAt: now,
  }
  store.run(
    `INSERT INTO operations (id, workspace_id, connection_id, key, version_id, definition, target, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE SET version_id = excluded.version_id, definition = excluded.definition,
       target = excluded.target`,
    known?.id ?? randomUUID(),
    workspaceId,
    server.id,
    offered.contract.key,
    randomUUID(),
    JSON.stringify(definition),
    JSON.stringify({ ...target, revision: database.revision }),
    now,
  )
}
