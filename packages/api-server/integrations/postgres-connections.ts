import { z } from 'zod'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import { checkAgain, type Look } from './checks.ts'
import {
  type ConnectionRow,
  connectionsOf,
  findConnection,
  putConnection,
  removeConnection,
} from './connection.ts'
import { parseAddress } from './postgres/address.ts'
import { databaseAddress, databaseRecord, databaseRevision } from './postgres/database.ts'
import { tryDatabase } from './postgres/read-rows.ts'
import type { PostgresConnection } from './records.ts'

const KIND = 'postgres'

export const listPostgresConnections = inWorkspaceById.query(({ ctx }): PostgresConnection[] =>
  connectionsOf(ctx.store, ctx.workspace.id, KIND).map(databaseRecord),
)

export const savePostgresConnection = inWorkspaceById
  .input(
    z.object({
      connectionId: idOf('connections').optional(),
      label: z.string().trim().min(1).max(160),
      /** postgres://user:password@host/database; may be left out to keep the saved one. */
      address: z
        .string()
        .trim()
        .max(4000)
        .meta({ examples: ['postgres://ada:secret@127.0.0.1:1/harbour'] })
        .optional(),
    }),
  )
  .mutation(async ({ ctx, input: { connectionId, label, address } }): Promise<PostgresConnection> => {
    const { store, workspace } = ctx
    const known = connectionId ? findConnection(store, workspace.id, KIND, connectionId) : null
    if (!known && !address) throw new Refusal('BAD_REQUEST', 'Enter the address of the database.')
    const { password, ...place } = address ? parseAddress(address) : databaseAddress(ctx, known!)
    await tryDatabase({ ...place, password })
    const configuration = { label, ...place }
    const isSame = (row: ConnectionRow) => row.configuration === JSON.stringify(configuration)
    // Asked for again after a lost answer, it isn't connected twice.
    const connected = known ?? connectionsOf(store, workspace.id, KIND).find(isSame) ?? null
    return databaseRecord(
      putConnection(
        ctx,
        {
          workspace_id: workspace.id,
          kind: KIND,
          slug: connected ? connected.slug : freeSlug(store, workspace.id),
        },
        {
          configuration,
          secret: password,
          revision: databaseRevision({ ...place, password }),
          check: { at: store.now().toISOString(), error: null },
        },
        connected,
      ),
    )
  })

function freeSlug(store: Store, workspaceId: string): string {
  const taken = new Set(connectionsOf(store, workspaceId, KIND).map(connection => connection.slug))
  for (let number = 1; ; number++) if (!taken.has(`postgres-${number}`)) return `postgres-${number}`
}

const one = z.object({ connectionId: idOf('connections') })

export const checkDatabase: Look = async (services, row) => {
  await tryDatabase(databaseAddress(services, row))
  return { at: services.store.now().toISOString(), error: null }
}

export const checkPostgresConnection = inWorkspaceById
  .input(one)
  .mutation(async ({ ctx, input: { connectionId } }): Promise<PostgresConnection> => {
    const find = () => findConnection(ctx.store, ctx.workspace.id, KIND, connectionId)
    await checkAgain(ctx, find(), checkDatabase)
    return databaseRecord(find())
  })

export const removePostgresConnection = inWorkspaceById
  .input(one)
  .mutation(({ ctx, input: { connectionId } }): void =>
    removeConnection(ctx, findConnection(ctx.store, ctx.workspace.id, KIND, connectionId)),
  )
