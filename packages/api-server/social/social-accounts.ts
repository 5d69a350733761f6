// Who publishes for the company: its own tool server, where it offers that.
import { type ConnectionRow, connectionsOf } from '../integrations/connection.ts'
import { lastCheck } from '../integrations/tool-server/company-server.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { SocialAccountsState } from './records.ts'

export function accountsState(store: Store, workspaceId: string): SocialAccountsState {
  const connection = publishingConnection(store, workspaceId)
  const accounts = (connection && lastCheck(connection).social?.accounts) ?? []
  return {
    connected: Boolean(connection),
    connectionId: connection?.id ?? null,
    accounts,
    selectedIds: accounts.map(({ id }) => id),
  }
}

export const listSocialAccounts = inWorkspace.query(({ ctx: { store, workspace } }) =>
  accountsState(store, workspace.id),
)

function publishingConnection(store: Store, workspaceId: string): ConnectionRow | undefined {
  const [connection] = connectionsOf(store, workspaceId, 'company-mcp')
  return connection && lastCheck(connection).social ? connection : undefined
}

/** The connection by which a post was proposed, as long as it stands. */
export function requirePublishing(store: Store, workspaceId: string, connectionId: string): ConnectionRow {
  const connection = publishingConnection(store, workspaceId)
  if (connection?.id !== connectionId)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'What publishes your posts is no longer connected, so this post can’t go out. Connect it in the settings.',
    )
  return connection
}
