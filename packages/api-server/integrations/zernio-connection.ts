import { z } from 'zod'
import { canonicalJson, sha256 } from '../decisions/action-hash.ts'
import { lookOften } from '../look-often.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { keepAccounts, lastPublishing } from '../social/publishing.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import {
  type ConnectionRow,
  checkAgain,
  connectionRecord,
  connectionsOf,
  findConnection,
  isUnchanged,
  putConnection,
  removeConnection,
  secretOf,
} from './connection.ts'
import type { ZernioConnection } from './records.ts'
import { createProfile, readAccounts, readProfiles } from './zernio/accounts.ts'

const KIND = 'zernio'

const zernioRecord = (row: ConnectionRow): ZernioConnection => connectionRecord(KIND, row, {})

export const zernioConnections = (store: Store, workspaceId: string) =>
  connectionsOf(store, workspaceId, KIND).map(zernioRecord)

interface Owner {
  id: string
  name: string
}

/** What a key reaches. With one profile there is nothing to choose; a new customer gets one. */
async function look({ store, zernioAddress }: Means, workspace: Owner, key: string) {
  const access = { address: zernioAddress, key }
  const profiles = await readProfiles(access)
  if (!profiles.length) {
    const made = await createProfile(access, workspace.name, `${workspace.id}:${sha256(key)}`)
    if (made.state === 'refused') throw new Refusal('BAD_REQUEST', made.reason)
    profiles.push(...(made.state === 'done' ? [made.profile] : await readProfiles(access)))
  }
  const known = lastPublishing(store, workspace.id)?.profileId
  const [first, ...others] = profiles
  const profile = profiles.find(({ id }) => id === known) ?? (others.length ? null : first)
  return {
    profiles,
    profileId: profile?.id ?? null,
    accounts: profile ? await readAccounts(access, profile.id) : [],
  }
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

export const checkZernioConnection = inWorkspaceById.mutation(async ({ ctx }): Promise<ZernioConnection> => {
  const find = () => findConnection(ctx.store, ctx.workspace.id, KIND)
  await checkZernio(ctx, ctx.workspace, find())
  return zernioRecord(find())
})

const checkZernio = (services: Means, workspace: Owner, row: ConnectionRow) =>
  checkAgain(services, row, async () => {
    const key = secretOf(services, row)!
    const found = await look(services, workspace, key)
    // Disconnected or given another key meanwhile, it stays so.
    if (isUnchanged(services.store, row)) keep(services, workspace.id, key, found)
    return { at: services.store.now().toISOString(), error: null }
  })

const CHECK_MS = 60 * 60 * 1000

/** Networks sign accounts out without a word: who wants to publish must know it before. */
export const keepAccountsChecked = (services: Means) =>
  lookOften({ everySeconds: 300, name: 'social accounts' }, () => checkAccounts(services))

export async function checkAccounts(services: Means) {
  const { store } = services
  const old = store.all<ConnectionRow & { name: string }>(
    `SELECT c.*, w.name FROM connections c JOIN workspaces w ON w.id = c.workspace_id
     WHERE c.kind = ? AND json_extract(c.last_check, '$.at') < ?`,
    KIND,
    fromNow(store, -CHECK_MS),
  )
  for (const row of old) await checkZernio(services, { id: row.workspace_id, name: row.name }, row)
}

export const removeZernioConnection = inWorkspaceById.mutation(({ ctx }): void =>
  removeConnection(ctx, findConnection(ctx.store, ctx.workspace.id, KIND)),
)
