import { randomUUID } from 'node:crypto'
import type { OperationDefinition } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { fromNow } from '../store/from-now.ts'

/**
 * A connected tool server and database, out of reach, with one operation that was prepared and could be proposed: only
 * so does a refusal of strangers show that they were recognized.
 */
export function fillOperations({ store }: Services, workspaceId: string, marker: string) {
  const at = store.now().toISOString()
  const expiresAt = fromNow(store, 60 * 60_000)
  const common = { workspace_id: workspaceId, created_at: at }
  const revision = 'a'.repeat(64)
  const [server, database, operation, version] = [randomUUID(), randomUUID(), randomUUID(), randomUUID()]
  const check = {
    at,
    error: null,
    server: marker,
    capabilities: ['operations'],
    operations: [marker],
    faults: [],
    offers: [{ key: 'credit_marina', schemaHash: revision }],
  }
  const connection = { ...common, revision, last_check: JSON.stringify(check) }
  store.insert('connections', {
    ...connection,
    id: server,
    kind: 'company-mcp',
    slug: 'company-mcp',
    configuration: JSON.stringify({ url: `http://127.0.0.1:1/${marker}` }),
  })
  store.insert('connections', {
    ...connection,
    id: database,
    kind: 'postgres',
    slug: 'postgres-1',
    configuration: JSON.stringify({
      label: marker,
      host: '127.0.0.1',
      port: 1,
      database: marker,
      user: marker,
    }),
  })
  const definition: OperationDefinition = {
    schemaVersion: 1,
    enabled: true,
    connectionId: server,
    connectionRevision: revision,
    contract: {
      schemaVersion: 1,
      key: 'credit_marina',
      title: marker,
      description: marker,
      targetField: 'marina',
      fields: [{ key: 'marina', label: 'Marina', required: true, type: 'identity' }],
      effects: ['credit_balance'],
    },
    tools: { apply: 'credit_marina' },
    schemaHash: revision,
    targetQuery: { queryId: randomUUID(), versionId: randomUUID() },
    verifiedAt: at,
  }
  store.insert('operations', {
    ...common,
    id: operation,
    connection_id: server,
    key: definition.contract.key,
    version_id: version,
    definition: JSON.stringify(definition),
    target: JSON.stringify({
      revision,
      connectionId: database,
      statement: `SELECT $1 AS id, '${marker}' AS label`,
    }),
  })
  store.insert('operation_preparations', {
    id: randomUUID(),
    workspace_id: workspaceId,
    version_id: randomUUID(),
    document: JSON.stringify({
      schemaVersion: 1,
      workspaceId,
      operationId: operation,
      operationVersionId: version,
      definition,
      arguments: { marina: marker },
      target: { id: marker, label: marker, revision: null, facts: {}, readAt: at },
      preparedAt: at,
      expiresAt,
    }),
    expires_at: expiresAt,
  })
}
