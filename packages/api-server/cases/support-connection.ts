import { z } from 'zod'
import { checkOf } from '../integrations/connection.ts'
import { mailboxOf } from '../integrations/gmail-connection.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { type ImportedPage, importOf, importPage, isInUse, saveImport } from './import-cases.ts'
import { SUPPORT_KINDS, supportSourcesOf } from './known-sources.ts'
import type { CxConnection } from './records.ts'

const kind = z.enum(SUPPORT_KINDS)

/** Without a source, whatever the company uses. */
export const getCxConnection = inWorkspace
  .input(z.object({ source: kind.optional() }))
  .query(({ ctx: { store, workspace }, input }): CxConnection | null => {
    const source = supportSourcesOf(store, workspace.id).find(one =>
      input.source ? one.kind === input.source : isInUse(store, workspace.id, one),
    )
    if (!source) return null
    const { connection, address } = source
    const state = importOf(store, workspace.id, address)
    const { imported } = store.get<{ imported: number }>(
      'SELECT count(*) AS imported FROM cases WHERE workspace_id = ? AND source = ?',
      workspace.id,
      address,
    )!
    const email = source.kind === 'gmail' ? mailboxOf(connection) : null
    return {
      id: connection.id,
      status: checkOf(connection).refused ? 'Failed' : 'Active',
      importedCases: imported,
      ...(email && { mailbox: email, sender: { email } }),
      sync: {
        paused: state ? state.paused === 1 : !isInUse(store, workspace.id, source),
        ...(state?.is_part_way && { cursor: state.cursor }),
        initialScanDone: state?.initial_scan_done === 1,
        lastCompletedAt: state?.last_completed_at ?? null,
        lastError: state?.last_error ?? null,
      },
    }
  })

export const configureCxConnection = inWorkspace
  .input(z.object({ configuration: z.object({ source: kind, paused: z.boolean() }) }))
  .mutation(({ ctx: { store, workspace }, input: { configuration } }): void => {
    const source = supportSourcesOf(store, workspace.id).find(one => one.kind === configuration.source)
    if (!source) throw new Refusal('PRECONDITION_FAILED', 'No such support source is connected.')
    store.write(touch => {
      const place = { workspaceId: workspace.id, source: source.address }
      saveImport(store, place, { paused: configuration.paused ? 1 : 0 })
      touch({ workspaceId: workspace.id, entity: 'case' })
    })
  })

/** One page; the next call goes on from there. */
export const syncCxConnection = inWorkspace
  .input(z.object({ connectionId: idOf('connections') }))
  .mutation(({ ctx, input }): Promise<ImportedPage> => {
    const source = supportSourcesOf(ctx.store, ctx.workspace.id).find(
      ({ connection }) => connection.id === input.connectionId,
    )
    if (!source) throw notFound('connection')
    return importPage(ctx, ctx.workspace.id, source)
  })
