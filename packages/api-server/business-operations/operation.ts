import type { OperationDefinition, OperationPreparation } from '@quorvane/operating-contracts'
import { connectionsOf } from '../integrations/connection.ts'
import { doubted } from '../integrations/notice.ts'
import { lastCheck } from '../integrations/tool-server/company-server.ts'
import { notFound, Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import type { OperationTargetSource, WorkspaceOperation } from './records.ts'

export interface OperationRow {
  id: string
  workspace_id: string
  connection_id: string
  key: string
  /** A new one with every registration and disabling. */
  version_id: string
  definition: string
  target: string
}

/** With the database as it was registered: another one behind the same connection must be checked first. */
interface KeptTarget extends OperationTargetSource {
  revision: string
}

export const operationsOf = (store: Store, workspaceId: string) =>
  store.all<OperationRow>('SELECT * FROM operations WHERE workspace_id = ? ORDER BY rowid', workspaceId)

export function findOperation(store: Store, workspaceId: string, id: string): OperationRow {
  const found = readOperation(store, workspaceId, id)
  if (!found) throw notFound('operation')
  return found
}

const readOperation = (store: Store, workspaceId: string, id: string) =>
  store.get<OperationRow>('SELECT * FROM operations WHERE id = ? AND workspace_id = ?', id, workspaceId)

export const definitionOf = (row: OperationRow) => JSON.parse(row.definition) as OperationDefinition
export const targetOf = (row: OperationRow) => JSON.parse(row.target) as KeptTarget

export function operationRecord(store: Store, row: OperationRow): WorkspaceOperation {
  const { connectionId, statement } = targetOf(row)
  return {
    operationId: row.id,
    versionId: row.version_id,
    available: !whyUnavailable(store, row),
    definition: definitionOf(row),
    target: { connectionId, statement },
  }
}

/** As far as is known without asking the company's systems. */
function whyUnavailable(store: Store, row: OperationRow): string | null {
  const { enabled, connectionRevision, contract, schemaHash } = definitionOf(row)
  const target = targetOf(row)
  const server = connectionsOf(store, row.workspace_id, 'company-mcp').find(
    one => one.id === row.connection_id,
  )
  const database = connectionsOf(store, row.workspace_id, 'postgres').find(
    one => one.id === target.connectionId,
  )
  if (!enabled) return 'This operation is disabled.'
  const check = server && lastCheck(server)
  if (!check || check.error) return 'The company’s tool server can’t be used now. Check it in the settings.'
  const isOffered = check.offers.some(offer => offer.key === contract.key && offer.schemaHash === schemaHash)
  if (server.revision !== connectionRevision || !isOffered)
    return 'The tool server changed this operation. Verify its contract in the settings.'
  if (database?.revision !== target.revision)
    return 'The database of this operation changed. Verify the operation in the settings.'
  return null
}

export function requireAvailable(store: Store, row: OperationRow) {
  const why = whyUnavailable(store, row)
  if (!why) return
  // The server may just be back.
  doubted.add(row.connection_id)
  throw new Refusal('PRECONDITION_FAILED', why)
}

/** Whether what was reviewed may still happen; otherwise the founder must see a new review. */
export function requireFresh(
  store: Store,
  { workspaceId, ...preparation }: OperationPreparation,
): OperationRow {
  const row = readOperation(store, workspaceId, preparation.operationId)
  if (store.now().toISOString() >= preparation.expiresAt)
    throw new Refusal('CONFLICT', 'This review expired. Prepare a new one.')
  if (row?.version_id !== preparation.operationVersionId)
    throw new Refusal('CONFLICT', 'This operation changed since it was prepared. Prepare a new review.')
  requireAvailable(store, row)
  return row
}
