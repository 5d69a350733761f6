import { z } from 'zod'
import { findConnection } from '../integrations/connection.ts'
import { lastCheck, urlOf } from '../integrations/tool-server/company-server.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { type ImportedPage, importOf, importPage, saveImport } from './import-cases.ts'
import type { CxConnection } from './records.ts'
import { supportConnectionOf } from './support-source.ts'

const source = z.enum(['company-mcp', 'gmail'])

/** Without a source, whatever the company uses. */
export const getCxConnection = inWorkspace
  .input(z.object({ source: source.optional() }))
  .query(({ ctx: { store, workspace }, input }): CxConnection | null => {
    // No mailbox can be connected here yet.
    const connection = input.source === 'gmail' ? undefined : supportConnectionOf(store, workspace.id)
    if (!connection) return null
    const url = urlOf(connection)
    const state = importOf(store, workspace.id, url)
    const { imported } = store.get<{ imported: number }>(
      'SELECT count(*) AS imported FROM cases WHERE workspace_id = ? AND source = ?',
      workspace.id,
      url,
    )!
    return {
      id: connection.id,
      status: lastCheck(connection).error ? 'Failed' : 'Active',
      importedCases: imported,
      sync: {
        paused: state?.paused === 1,
        ...(state?.is_part_way && { cursor: state.cursor }),
        initialScanDone: state?.initial_scan_done === 1,
        lastCompletedAt: state?.last_completed_at ?? null,
        lastError: state?.last_error ?? null,
      },
    }
  })

export const configureCxConnection = inWorkspace
  .input(z.object({ configuration: z.object({ source, paused: z.boolean() }) }))
  .mutation(({ ctx: { store, workspace }, input: { configuration } }): void => {
    const connection = supportConnectionOf(store, workspace.id)
    if (configuration.source === 'gmail' || !connection)
      throw new Refusal('PRECONDITION_FAILED', 'No such support source is connected.')
    store.write(touch => {
      const place = { workspaceId: workspace.id, source: urlOf(connection) }
      saveImport(store, place, { paused: configuration.paused ? 1 : 0 })
      touch({ workspaceId: workspace.id, entity: 'case' })
    })
  })

/** One page; the next call goes on from there. */
export const syncCxConnection = inWorkspace
  .input(z.object({ connectionId: idOf('connections') }))
  .mutation(({ ctx, input }): Promise<ImportedPage> => {
    findConnection(ctx.store, ctx.workspace.id, 'company-mcp', input.connectionId)
    return importPage(ctx, ctx.workspace.id)
  })
