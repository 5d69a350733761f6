import { z } from 'zod'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { keepAccounts, lastPublishing } from '../social/publishing.ts'
import { canonicalJson, sha256 } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { Look } from './checks.ts'
import {
  type ConnectionRow,
  connectionRecord,
  connectionsOf,
  isUnchanged,
  putConnection,
  secretOf,
} from './connection.ts'
import { checkingOf, removalOf } from './only-connection.ts'
import type { ZernioConnection } from './records.ts'
import { createProfile, readAccounts, readProfiles } from './zernio/accounts.ts'
import type { ZernioAccess } from './zernio/ask-zernio.ts'

const KIND = 'zernio'

const zernioRecord = (row: ConnectionRow): ZernioConnection => connectionRecord(KIND, row, {})

export const zernioConnections = (store: Store, workspaceId: string) =>
  connectionsOf(store, workspaceId, KIND).map(zernioRecord)

interface Owner {
  id: string
  name: string
}

/** With its accounts, and with what customers write to them. */
const isOfAnother = (store: Store, workspaceId: string, profileId: string) =>
  store.get(
    `SELECT 1 FROM publishing p JOIN connections c ON c.id = p.connection_id
     WHERE p.profile_id = ? AND p.workspace_id <> ?`,
    profileId,
    workspaceId,
  ) !== undefined

/**
 * What a key reaches. With one profile there is nothing to choose; a new customer gets one, and so does a company where
 * others use all that there are.
 */
async function look({ store, zernioAddress }: Means, workspace: Owner, key: string) {
  const access = { address: zernioAddress, key }
  let profiles = await readProfiles(access)
  const known = lastPublishing(store, workspace.id)?.profileId
  let profile = profiles.find(({ id }) => id === known)
  if (!profile && profiles.every(({ id }) => isOfAnother(store, workspace.id, id))) {
    const made = await createProfile(access, workspace.name, `${workspace.id}:${sha256(key)}`)
    // Where the plan allows no more, the founder chooses among those that there are.
    if (made.state === 'refused' && !profiles.length) throw new Refusal('BAD_REQUEST', made.reason)
    if (made.state === 'unconfirmed') profiles = await readProfiles(access)
    if (made.state === 'done') {
      profile = made.profile
      profiles.push(profile)
    }
  }
  const [first, ...others] = profiles
  if (!profile && first && !others.length && !isOfAnother(store, workspace.id, first.id)) profile = first
  return {
    profiles,
    profileId: profile?.id ?? null,
    accounts: profile ? await readAccounts(access, profile.id) : [],
  }
}

/** Only the founder moves a company to another profile: a list may come without its own for once. */
async function lookAt(access: ZernioAccess, profileId: string) {
  const profiles = await readProfiles(access)
  if (!profiles.some(({ id }) => id === profileId))
    throw new Refusal(
      'PRECONDITION_FAILED',
      'Zernio no longer lists this company’s profile. Choose another one, or connect again.',
    )
  return { profileId, accounts: await readAccounts(access, profileId) }
}

/** Keeps a key with what it reaches. */
const keep = (
  services: Means,
  workspaceId: string,
  key: string,
  { profiles, ...found }: Awaited<ReturnType<typeof look>>,
) =>
  services.store.write(touch => {
    const row = putConnection(
      services,
      { workspace_id: workspaceId, kind: KIND, slug: KIND },
      {
        configuration: {},
        secret: key,
        revision: sha256(canonicalJson(profiles.map(({ id }) => id).sort())),
        check: { at: services.store.now().toISOString(), error: null },
      },
    )
    keepAccounts(services.store, touch, row, found)
    return row
  })

export const saveZernioConnection = inWorkspaceById
  .input(z.object({ key: z.string().trim().min(1).max(1000) }))
  .mutation(
    async ({ ctx, input: { key } }): Promise<ZernioConnection> =>
      zernioRecord(keep(ctx, ctx.workspace.id, key, await look(ctx, ctx.workspace, key))),
  )

export const checkZernio: Look = async (services, row) => {
  const key = secretOf(services, row)!
  const workspace = services.store.get<Owner>(
    'SELECT id, name FROM workspaces WHERE id = ?',
    row.workspace_id,
  )!
  const chosenProfile = () => lastPublishing(services.store, row.workspace_id)?.profileId
  const before = chosenProfile()
  const found = before
    ? await lookAt({ address: services.zernioAddress, key }, before)
    : await look(services, workspace, key)
  services.store.write(touch => {
    // Disconnected, given another key or another profile meanwhile, it stays so.
    if (isUnchanged(services.store, row) && chosenProfile() === before)
      keepAccounts(services.store, touch, row, found)
  })
  return { at: services.store.now().toISOString(), error: null }
}

export const checkZernioConnection = checkingOf(KIND, checkZernio, zernioRecord)
export const removeZernioConnection = removalOf(KIND)
