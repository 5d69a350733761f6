import type { SocialAccountsState, SocialPost } from '@quorvane/api-server'
import type { SocialAccount } from '@quorvane/operating-contracts'

/** One that waits for the founder. */
export const socialPost = (given: Partial<SocialPost> = {}): SocialPost => ({
  id: 'post-1',
  missionId: null,
  revision: 1,
  status: 'awaiting_approval',
  reason: null,
  lastError: null,
  createdAt: '2026-03-10T08:00:00.000Z',
  approvedAt: null,
  cancelledAt: null,
  scheduledAt: null,
  retryableUntil: null,
  mediaKind: 'none',
  action: { id: 'action-1', hash: 'hash-1' },
  unconfirmedExecutionId: null,
  intent: {
    text: 'The season opens.',
    media: [],
    destinations: [{ accountId: 'li', platform: 'linkedin', caption: 'The season opens.', settings: {} }],
    time: { kind: 'on_approval' },
  },
  destinations: [
    {
      id: 'destination-1',
      accountId: 'li',
      platform: 'linkedin',
      label: 'Havn',
      status: 'pending',
      publishedAt: null,
      postUrl: null,
      error: null,
    },
  ],
  ...given,
})

/** A connection of which every account is chosen. */
export const socialAccounts = (...accounts: SocialAccount[]): SocialAccountsState => ({
  connected: true,
  connectionId: 'connection-1',
  profileId: 'profile-1',
  revision: 1,
  accounts,
  selectedIds: accounts.map(({ id }) => id),
})

export const HAVN: SocialAccount = {
  id: 'li',
  label: 'Havn',
  platform: 'linkedin',
  status: 'active',
  publishing: 'available',
  privacyLevels: [],
}
