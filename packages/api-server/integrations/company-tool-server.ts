import { operationAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { measureUnasked } from '../insights/keep-measured.ts'
import { Refusal } from '../refusal.ts'
import { sha256 } from '../store/canonical-json.ts'
import { inWorkspaceById } from '../trpc.ts'
import type { Look } from './checks.ts'
import { connectionsOf, findConnection, putConnection, removeConnection } from './connection.ts'
import { checkingOf } from './only-connection.ts'
import type { CompanyMcpConnection } from './records.ts'
import { addressOf, companyServerRecord, look, urlOf } from './tool-server/company-server.ts'
import { webAddress } from './web-address.ts'

const KIND = 'company-mcp'

export const getCompanyMcpConnection = inWorkspaceById.query(({ ctx }): CompanyMcpConnection | null => {
  const [connection] = connectionsOf(ctx.store, ctx.workspace.id, KIND)
  return connection ? companyServerRecord(connection) : null
})

export const saveCompanyMcpConnection = inWorkspaceById
  .input(
    z.object({
      url: z
        .string()
        .trim()
        .max(2000)
        .meta({ examples: ['http://127.0.0.1:1/mcp'] }),
      /** Left out, the saved one is kept as long as the address stays; null takes it away. */
      token: z.string().trim().min(1).max(8000).nullish(),
    }),
  )
  .mutation(async ({ ctx, input }): Promise<CompanyMcpConnection> => {
    const url = webAddress(input.url, 'the tool server').href
    const [known] = connectionsOf(ctx.store, ctx.workspace.id, KIND)
    // A saved token never goes to another address than the one that it was entered for.
    const kept = input.token === undefined && known && urlOf(known) === url ? known : null
    const token = kept ? addressOf(ctx, kept).token : (input.token ?? null)
    const { check } = await look(ctx, ctx.workspace.id, { url, token })
    const place = { workspace_id: ctx.workspace.id, kind: KIND, slug: KIND } as const
    const connection = putConnection(
      ctx,
      place,
      { configuration: { url }, secret: token, revision: sha256(url), check },
      kept,
    )
    // Home shows the numbers at once, in the place of those of an earlier server.
    void measureUnasked(ctx, ctx.workspace.id)
    return companyServerRecord(connection)
  })

export const checkToolServer: Look = async (services, row) => {
  const { url, token } = addressOf(services, row)
  return (await look(services, row.workspace_id, { url, token })).check
}

export const checkCompanyMcpConnection = checkingOf(KIND, checkToolServer, companyServerRecord)

export const removeCompanyMcpConnection = inWorkspaceById.mutation(({ ctx }): void => {
  const connection = findConnection(ctx.store, ctx.workspace.id, KIND)
  const isOpen = ctx.store.get(
    `SELECT 1 FROM executions e JOIN actions a ON a.id = e.action_id
     WHERE e.workspace_id = ? AND a.type = ? AND e.state IN ('queued', 'running', 'unconfirmed')`,
    ctx.workspace.id,
    operationAction.type,
  )
  // What became of it is settled where the server stands; without the server nobody could.
  if (isOpen) throw new Refusal('CONFLICT', 'An operation has no confirmed outcome yet. Settle it first.')
  removeConnection(ctx, connection)
})
