// Through what the company publishes: one profile of the connected service, and the accounts on it that the founder
// chose. The accounts are kept as they were last found.
import type { SocialAccount } from '@quorvane/operating-contracts'
import { happened } from '../happenings/happening.ts'
import { type ConnectionRow, findConnection, secretOf } from '../integrations/connection.ts'
import { noticeFor } from '../integrations/notice.ts'
import type { ZernioAccess } from '../integrations/zernio/ask-zernio.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'

export interface Publishing {
  connectionId: string
  /** None until it is chosen. */
  profileId: string | null
  accounts: SocialAccount[]
  selectedIds: string[]
  /** Of the choice of accounts. */
  revision: number
}

interface PublishingRow {
  connection_id: string
  profile_id: string | null
  accounts: string
  selected: string
  revision: number
}

/** None while nothing is connected. */
export function publishingOf(store: Store, workspaceId: string): Publishing | null {
  const known = lastPublishing(store, workspaceId)
  const isConnected = known && store.get('SELECT 1 FROM connections WHERE id = ?', known.connectionId)
  return isConnected ? known : null
}

/** For agents that find no account. */
export const WHERE_TO_CONNECT =
  'The founder connects accounts under Settings → Integrations → Social accounts.'

/** Also what was there before the service was disconnected: whoever connects it again finds his choices. */
export function lastPublishing(store: Store, workspaceId: string): Publishing | null {
  const row = store.get<PublishingRow>('SELECT * FROM publishing WHERE workspace_id = ?', workspaceId)
  return row
    ? {
        connectionId: row.connection_id,
        profileId: row.profile_id,
        accounts: JSON.parse(row.accounts),
        selectedIds: JSON.parse(row.selected),
        revision: row.revision,
      }
    : null
}

export interface OpenPublishing extends Publishing {
  profileId: string
  access: ZernioAccess
}

/** What opens the service for a workspace; refused while nothing is connected, or something else than was meant. */
export function requirePublishing(
  services: Means,
  workspaceId: string,
  connectionId?: string,
): OpenPublishing {
  const known = publishingOf(services.store, workspaceId)
  if (!known || (connectionId && known.connectionId !== connectionId))
    throw new Refusal(
      'PRECONDITION_FAILED',
      'What publishes your posts is not connected. Connect it in the settings first.',
    )
  const { profileId } = known
  if (!profileId) throw new Refusal('PRECONDITION_FAILED', 'Choose a Zernio profile in the settings first.')
  const row = findConnection(services.store, workspaceId, 'zernio', known.connectionId)
  return { ...known, profileId, access: accessOf(services, row) }
}

/** What the founder switched off since a post or an ad was proposed gets nothing, until it is on again. */
export function requireSwitchedOn(
  { accounts, selectedIds }: Publishing,
  to: readonly { accountId: string }[],
  what: 'post' | 'ad' = 'post',
) {
  const off = accounts.find(
    ({ id }) => !selectedIds.includes(id) && to.some(({ accountId }) => accountId === id),
  )
  if (off)
    throw new Refusal(
      'CONFLICT',
      `Publishing to ${off.label} is switched off. Switch it on, or propose the ${what} anew.`,
      undefined,
      '/settings/integrations?open=zernio',
    )
}

export const accessOf = (services: Means, row: ConnectionRow): ZernioAccess => ({
  address: services.zernioAddress,
  key: secretOf(services, row)!,
  notice: noticeFor(services, row),
})

const switchedOff = (store: Store, workspaceId: string) =>
  store
    .all<{ id: string }>(
      'SELECT value AS id FROM publishing, json_each(switched_off) WHERE workspace_id = ?',
      workspaceId,
    )
    .map(({ id }) => id)

/** Those that the founder switches off stay off, also when a list comes without them for once. */
export function chooseAccounts(
  store: Store,
  workspaceId: string,
  { accounts }: Publishing,
  chosen: string[],
) {
  const listed = accounts.map(({ id }) => id)
  const absent = switchedOff(store, workspaceId).filter(id => !listed.includes(id))
  store.run(
    'UPDATE publishing SET selected = ?, switched_off = ?, revision = revision + 1 WHERE workspace_id = ?',
    JSON.stringify([...new Set(chosen)]),
    JSON.stringify([...absent, ...listed.filter(id => !chosen.includes(id))]),
    workspaceId,
  )
}

/**
 * Keeps the accounts that were found on a profile. New ones are chosen: whoever signs in to an account here wants to
 * publish there, and each post still waits for its approval.
 */
export function keepAccounts(
  store: Store,
  touch: Touch,
  { id, workspace_id }: Pick<ConnectionRow, 'id' | 'workspace_id'>,
  { profileId, accounts }: Pick<Publishing, 'profileId' | 'accounts'>,
) {
  const known = lastPublishing(store, workspace_id)
  const before = known?.profileId === profileId ? known : null
  const off = switchedOff(store, workspace_id)
  const selected = accounts.map(account => account.id).filter(accountId => !off.includes(accountId))
  const kept = JSON.stringify(accounts)
  const chosen = JSON.stringify(selected)
  if (before && kept === JSON.stringify(before.accounts) && chosen === JSON.stringify(before.selectedIds))
    return
  store.run(
    `INSERT INTO publishing (workspace_id, connection_id, profile_id, accounts, selected, revision)
     VALUES (?, ?, ?, ?, ?, 1)
     ON CONFLICT (workspace_id) DO UPDATE SET connection_id = excluded.connection_id, profile_id = excluded.profile_id,
       accounts = excluded.accounts, selected = excluded.selected,
       revision = revision + (selected <> excluded.selected)`,
    workspace_id,
    id,
    profileId,
    kept,
    chosen,
  )
  touch({ workspaceId: workspace_id, entity: 'social' })
  for (const { id: accountId, label } of accounts)
    if (before?.accounts.some(one => one.id === accountId && one.label !== label))
      happened(store, touch, 'account', 'renamed', { id: accountId, workspace_id, label })
}
