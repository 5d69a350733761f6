import { isSocialPlatform, type SocialAccount, type SocialPlatform } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { Refusal } from '../../refusal.ts'
import { plainText } from '../plain-text.ts'
import { changeZernio, readZernio, type Sent, type ZernioAccess } from './ask-zernio.ts'
import { ourPlatform, required, theirPlatform } from './words.ts'

export interface SocialProfile {
  id: string
  name: string
}

export const readProfiles = (access: ZernioAccess): Promise<SocialProfile[]> =>
  readZernio(
    access,
    (zernio, attempt) => zernio.profiles.listProfiles(attempt),
    // Without its list an answer doesn't say that there are none: the company would get another profile.
    ({ profiles }) =>
      profiles!.map(({ _id, name }) => ({ id: required(_id), name: plainText(name || 'Profile', 100) })),
  )

export const createProfile = (
  access: ZernioAccess,
  name: string,
  requestKey: string,
): Promise<Sent<{ profile: SocialProfile }>> =>
  changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) =>
      zernio.profiles.createProfile({
        ...attempt,
        body: { name },
        headers: { 'Idempotency-Key': requestKey },
      }),
    z
      .object({ profile: z.object({ _id: z.string().min(1) }) })
      .transform(({ profile }) => ({ profile: { id: profile._id, name } })),
  )

/** Those that a key knows, on any profile. */
const readAccountIds = (access: ZernioAccess): Promise<string[]> =>
  readZernio(
    access,
    (zernio, attempt) => zernio.accounts.listAccounts(attempt),
    ({ accounts }) => accounts.map(({ _id }) => required(_id)),
  )

/**
 * Reads what was given to the service for these accounts. "Not found" says that it was deleted only where the key knows
 * one of them: to another customer's key, everything is not found.
 */
export async function orGone<Found>(
  access: ZernioAccess,
  accountIds: readonly string[],
  read: () => Promise<Found>,
): Promise<Found | 'gone' | 'unknown'> {
  try {
    return await read()
  } catch (cause) {
    if (!(cause instanceof Refusal && cause.code === 'NOT_FOUND')) throw cause
  }
  const known = await readAccountIds(access)
  return accountIds.some(id => known.includes(id)) ? 'gone' : 'unknown'
}

/** Every account of the five networks on a profile, with whether it can publish now. */
export async function readAccounts(access: ZernioAccess, profileId: string): Promise<SocialAccount[]> {
  const [accounts, health] = await Promise.all([
    readZernio(
      access,
      (zernio, attempt) => zernio.accounts.listAccounts({ ...attempt, query: { profileId } }),
      // What stands for ads alone comes under other words, such as "metaads".
      ({ accounts }) => accounts.filter(({ platform }) => isSocialPlatform(ourPlatform(platform))),
    ),
    readZernio(
      access,
      (zernio, attempt) => zernio.accounts.getAllAccountsHealth({ ...attempt, query: { profileId } }),
      ({ accounts = [] }) => new Map(accounts.map(one => [one.accountId, one])),
    ),
  ])
  return Promise.all(
    accounts.map(async account => {
      const platform = ourPlatform(account.platform)
      const known = health.get(account._id)
      const isActive = account.isActive && !(account.needsReconnection || known?.needsReconnect)
      const levels = platform === 'tiktok' && isActive ? await privacyLevelsOf(access, account._id) : []
      return {
        id: account._id,
        label: plainText(account.displayName || account.username || platform, 200),
        platform,
        status: isActive ? 'active' : 'disconnected',
        publishing: known?.canPost && levels ? 'available' : 'unavailable',
        privacyLevels: levels ?? [],
      }
    }),
  )
}

/**
 * Of videos. Accounts connected for business publish them for everyone, whatever else the network would offer. Null where
 * the network refuses to tell, and so would refuse a post: that says nothing of the other accounts.
 */
async function privacyLevelsOf(access: ZernioAccess, accountId: string): Promise<string[] | null> {
  const path = { accountId }
  const answers = await Promise.all([
    readZernio(
      access,
      (zernio, attempt) =>
        zernio.accounts.getTikTokCreatorInfo({ ...attempt, path, query: { mediaType: 'video' } }),
      ({ privacyLevels = [] }) => privacyLevels.flatMap(({ value }) => value ?? []),
    ),
    readZernio(
      access,
      (zernio, attempt) => zernio.accounts.getAccountHealth({ ...attempt, path }),
      ({ integrationLane }) => integrationLane === 'business',
    ),
  ]).catch(cause => {
    if (cause instanceof Refusal) return null
    throw cause
  })
  if (!answers) return null
  const [levels, isPublicOnly] = answers
  return isPublicOnly ? levels.filter(level => level === 'PUBLIC_TO_EVERYONE') : levels
}

/** The page on which the founder signs in to a network. */
export const connectAddress = (
  access: ZernioAccess,
  { profileId, platform }: { profileId: string; platform: SocialPlatform },
): Promise<string> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.connect.getConnectUrl({
        ...attempt,
        path: { platform: theirPlatform(platform) },
        query: { profileId },
      }),
    ({ authUrl }) => webAddress(authUrl),
  )

/** Null when the account can pay for ads already. */
export const connectAdsAddress = (
  access: ZernioAccess,
  { profileId, platform, accountId }: { profileId: string; platform: SocialPlatform; accountId: string },
): Promise<string | null> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.connect.connectAds({
        ...attempt,
        path: { platform: theirPlatform(platform) },
        query: { profileId, accountId },
      }),
    answer => ('authUrl' in answer && answer.authUrl ? webAddress(answer.authUrl) : null),
  )

/** It opens in the founder's browser. */
function webAddress(text = ''): string {
  const { protocol, href } = new URL(text)
  if (!/^https?:$/.test(protocol)) throw new Error('This is no web address.')
  return href
}
