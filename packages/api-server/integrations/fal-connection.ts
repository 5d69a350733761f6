import { z } from 'zod'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { sha256 } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { Look } from './checks.ts'
import { type ConnectionRow, connectionRecord, connectionsOf, putConnection, secretOf } from './connection.ts'
import { type FalAccess, readFal } from './fal/ask-fal.ts'
import { noticeFor } from './notice.ts'
import { checkingOf, removalOf } from './only-connection.ts'
import type { FalConnection } from './records.ts'

const KIND = 'fal'

const falRecord = (row: ConnectionRow): FalConnection => connectionRecord(KIND, row, {})

export const falConnections = (store: Store, workspaceId: string) =>
  connectionsOf(store, workspaceId, KIND).map(falRecord)

/** What they are is read off the price list; here they only prove that fal answered. */
const prices = z.object({ prices: z.array(z.unknown()) })

/** Asks for a price: that costs nothing, and only a valid key is answered. */
async function check({ fal, store }: Means, key: string) {
  const price = new URL(`${fal.api}/models/pricing`)
  price.searchParams.set('endpoint_id', fal.priced)
  await readFal({ addresses: fal, key }, price.href, prices)
  return { at: store.now().toISOString(), error: null }
}

export const saveFalConnection = inWorkspaceById
  .input(z.object({ key: z.string().trim().min(1).max(1000) }))
  .mutation(
    async ({ ctx, input: { key } }): Promise<FalConnection> =>
      falRecord(
        putConnection(
          ctx,
          { workspace_id: ctx.workspace.id, kind: KIND, slug: KIND },
          { configuration: {}, secret: key, revision: sha256(key), check: await check(ctx, key) },
        ),
      ),
  )

export const checkFal: Look = (services, row) => check(services, secretOf(services, row)!)

export const checkFalConnection = checkingOf(KIND, checkFal, falRecord)
export const removeFalConnection = removalOf(KIND)

export function falAccess(services: Means, workspaceId: string): FalAccess {
  const [row] = connectionsOf(services.store, workspaceId, KIND)
  if (!row)
    throw new Refusal('PRECONDITION_FAILED', 'fal is not connected. Connect it in the settings first.')
  return { addresses: services.fal, key: secretOf(services, row)!, notice: noticeFor(services, row) }
}
