import { Refused, type Route } from './answers.ts'

export interface StandInAccount {
  id: string
  platform: string
  username: string
  isActive: boolean
  canPost: boolean
  /** Lists of another one don't tell it. */
  profileId?: string
  /** Publishes videos for everyone only. */
  isForBusiness?: boolean
}

const account = (id: string, platform: string, username: string): StandInAccount => ({
  id,
  platform,
  username,
  isActive: true,
  canPost: true,
})

/** No two customers have a profile or an account with the same id; `mark` stands before those of one. */
export function startAccounts(address: () => string, mark = '') {
  const state = {
    profiles: [{ _id: `${mark}harbour`, name: 'Harbour' }],
    accounts: [
      account(`${mark}li`, 'linkedin', 'Havn'),
      account(`${mark}x`, 'twitter', '@havn'),
      account(`${mark}ig`, 'instagram', '@havn.boats'),
    ],
  }
  const find = (id: string) => {
    const found = state.accounts.find(one => one.id === id)
    if (!found) throw new Refused(404, 'Account not found')
    return found
  }
  const routes: Route[] = [
    ['GET', '/v1/profiles', () => ({ profiles: state.profiles, total: state.profiles.length })],
    [
      'POST',
      '/v1/profiles',
      ({ body }) => {
        const profile = { _id: `profile-${state.profiles.length + 1}`, name: String(body.name) }
        state.profiles.push(profile)
        return { profile }
      },
    ],
    [
      'GET',
      '/v1/accounts',
      ({ query }) => ({
        hasAnalyticsAccess: true,
        accounts: state.accounts
          .filter(({ profileId }) => !profileId || !query.profileId || profileId === query.profileId)
          .map(({ id, platform, username, isActive }) => ({
            _id: id,
            platform,
            username,
            displayName: username,
            isActive,
            // Comes as the whole record at times.
            profileId: { _id: query.profileId },
          })),
      }),
    ],
    [
      'GET',
      '/v1/accounts/health',
      () => ({
        accounts: state.accounts.map(({ id, isActive, canPost }) => ({
          accountId: id,
          canPost: isActive && canPost,
          needsReconnect: !isActive,
        })),
      }),
    ],
    [
      'GET',
      '/v1/accounts/:/health',
      ({ path: [id] }) => ({ integrationLane: find(id!).isForBusiness ? 'business' : 'developer' }),
    ],
    [
      'GET',
      '/v1/accounts/:/tiktok/creator-info',
      () => ({
        privacyLevels: ['PUBLIC_TO_EVERYONE', 'MUTUAL_FOLLOW_FRIENDS', 'SELF_ONLY'].map(value => ({ value })),
      }),
    ],
    [
      'GET',
      '/v1/connect/:',
      ({ path: [platform] }) => ({ authUrl: `${address()}/sign-in/${platform}`, state: 'opaque' }),
    ],
    ['GET', '/v1/connect/:/ads', () => ({ alreadyConnected: true })],
    // The service's own page: signing in there connects the account.
    [
      'GET',
      '/sign-in/:',
      ({ path: [platform] }) => {
        state.accounts.push(
          account(`${platform}-${state.accounts.length + 1}`, platform!, `@havn.${platform}`),
        )
        return { connected: platform }
      },
    ],
  ]
  return { state, find, routes }
}
