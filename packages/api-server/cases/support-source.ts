// The system in which customers write to the company: the company's own tool server, where it offers conversations.

import { type ConnectionRow, connectionsOf } from '../integrations/connection.ts'
import { addressOf, lastCheck, urlOf } from '../integrations/tool-server/company-server.ts'
import { type ToolServer, withToolServer } from '../integrations/tool-server/connect.ts'
import { type SupportTools, supportToolsOf } from '../integrations/tool-server/support-tools.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import type { CaseRow } from './case.ts'

export function supportConnectionOf(store: Store, workspaceId: string): ConnectionRow | undefined {
  const [connection] = connectionsOf(store, workspaceId, 'company-mcp')
  return connection && lastCheck(connection).capabilities.includes('support') ? connection : undefined
}

/** Since when a case's source can't be reached; null while it can. */
export function unavailableSince(store: Store, row: CaseRow): string | null {
  const connection = supportConnectionOf(store, row.workspace_id)
  if (!connection || urlOf(connection) !== row.source) return row.synced_at ?? row.updated_at
  const check = lastCheck(connection)
  return check.error ? check.at : null
}

export interface OpenSource {
  server: ToolServer
  tools: SupportTools
}

export const withSupportSource = <Result>(
  services: Means,
  connection: ConnectionRow,
  work: (source: OpenSource) => Promise<Result>,
): Promise<Result> =>
  withToolServer(addressOf(services, connection), async server => {
    const tools = supportToolsOf(await server.tools())
    if (!tools)
      throw new Refusal('PRECONDITION_FAILED', 'The tool server no longer offers customers’ conversations.')
    return work({ server, tools })
  })

/** The connection that a case came by, as long as it stands. */
export function connectionOfCase(store: Store, row: CaseRow): ConnectionRow {
  const connection = supportConnectionOf(store, row.workspace_id)
  if (!connection || urlOf(connection) !== row.source)
    throw new Refusal(
      'PRECONDITION_FAILED',
      row.source
        ? 'The support source of this case is not connected.'
        : 'This case did not come from a support source.',
    )
  return connection
}
