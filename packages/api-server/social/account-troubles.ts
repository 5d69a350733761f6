import { socialPlatformName } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import type { Trouble } from '../troubles/records.ts'
import { publishingOf } from './publishing.ts'

/** Networks sign accounts out every few weeks, and only the founder can sign in there again. */
export function accountTroubles(store: Store, workspaceId: string): Trouble[] {
  const { accounts = [], selectedIds = [] } = publishingOf(store, workspaceId) ?? {}
  return accounts
    .filter(({ id, status }) => status !== 'active' && selectedIds.includes(id))
    .map(({ id, label, platform }) => ({
      id: `account-${id}`,
      title: `${socialPlatformName(platform)} signed ${label} out`,
      detail: 'Nothing is published there, and no comments or messages come in, before you sign in again.',
      route: '/settings/integrations?open=zernio',
      actionLabel: 'Sign in again',
    }))
}
