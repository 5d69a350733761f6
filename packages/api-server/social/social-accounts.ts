import { SOCIAL_PLATFORM_NAMES, type SocialPlatform } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { type ConnectionRow, findConnection, isUnchanged } from '../integrations/connection.ts'
import {
  connectAddress,
  connectAdsAddress,
  readAccounts,
  readProfiles,
  type SocialProfile,
} from '../integrations/zernio/accounts.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { accessOf, chooseAccounts, keepAccounts, publishingOf, requirePublishing } from './publishing.ts'
import type { SocialAccountsState } from './records.ts'

export function accountsState(store: Store, workspaceId: string): SocialAccountsState {
  const known = publishingOf(store, workspaceId)
  return known
    ? { connected: true, ...known }
    : { connected: false, connectionId: null, profileId: null, revision: null, accounts: [], selectedIds: [] }
}

export const listSocialAccounts = inWorkspace.query(({ ctx: { store, workspace } }) =>
  accountsState(store, workspace.id),
)

const ofConnection = inWorkspace.input(z.object({ connectionId: idOf('connections') }))

export const listSocialProfiles = ofConnection.query(
  ({ ctx, input }): Promise<SocialProfile[]> =>
    readProfiles(accessOf(ctx, findConnection(ctx.store, ctx.workspace.id, 'zernio', input.connectionId))),
)

/** Asks what accounts a profile has now, and keeps them unless the connection changed meanwhile. */
async function findAccounts(services: Services, row: ConnectionRow, profileId: string) {
  const accounts = await readAccounts(accessOf(services, row), profileId)
  services.store.write(touch => {
    if (isUnchanged(services.store, row)) keepAccounts(services.store, touch, row, { profileId, accounts })
  })
}

export const setSocialProfile = ofConnection
  .input(z.object({ profileId: madeId }))
  .mutation(async ({ ctx, input: { connectionId, profileId } }): Promise<void> => {
    const row = findConnection(ctx.store, ctx.workspace.id, 'zernio', connectionId)
    const profiles = await readProfiles(accessOf(ctx, row))
    if (!profiles.some(({ id }) => id === profileId)) throw notFound('profile')
    await findAccounts(ctx, row, profileId)
  })

export const refreshSocialAccounts = ofConnection.mutation(async ({ ctx, input }): Promise<void> => {
  const { profileId, connectionId } = requirePublishing(ctx, ctx.workspace.id, input.connectionId)
  await findAccounts(ctx, findConnection(ctx.store, ctx.workspace.id, 'zernio', connectionId), profileId)
})

/** The accounts to which the company publishes, all of them at once. */
export const setSocialAccounts = ofConnection
  .input(z.object({ expectedRevision: seenRevision, accountIds: z.array(madeId).max(500) }))
  .mutation(({ ctx: { store, workspace }, input: { connectionId, expectedRevision, accountIds } }): void =>
    store.write(touch => {
      const known = publishingOf(store, workspace.id)
      if (known?.connectionId !== connectionId) throw notFound('connection')
      requireCurrent(known.revision, expectedRevision)
      if (accountIds.some(id => !known.accounts.some(account => account.id === id))) throw notFound('account')
      chooseAccounts(store, workspace.id, known, accountIds)
      touch({ workspaceId: workspace.id, entity: 'social' })
      // It shows only what arrives on chosen accounts.
      touch({ workspaceId: workspace.id, entity: 'inbox' })
    }),
  )

const platform = z.enum(Object.keys(SOCIAL_PLATFORM_NAMES) as [SocialPlatform, ...SocialPlatform[]])

/** Where the founder signs in to a network, for the first time or again. */
export const startSocialConnect = ofConnection
  .input(
    z.object({
      platform,
      /** Lets this account pay for ads too. */
      adsFor: madeId.optional(),
    }),
  )
  .mutation(async ({ ctx, input }): Promise<{ url: string }> => {
    const { access, profileId } = requirePublishing(ctx, ctx.workspace.id, input.connectionId)
    if (!input.adsFor) return { url: await connectAddress(access, { profileId, platform: input.platform }) }
    const place = { profileId, platform: input.platform, accountId: input.adsFor }
    const url = await connectAdsAddress(access, place)
    if (!url) throw new Refusal('CONFLICT', 'This account can run ads already.')
    return { url }
  })
