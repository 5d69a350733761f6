import { z } from 'zod'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import type { BriefRecord, ListedBrief } from './records.ts'

const LISTED = 'id, created_at AS at, cadence'

export const getBrief = inWorkspace
  .input(z.object({ id: idOf('briefs').optional() }))
  .query(
    ({ ctx: { store, workspace }, input: { id } }): BriefRecord | null =>
      store.get<BriefRecord>(
        `SELECT ${LISTED}, text FROM briefs WHERE workspace_id = ? AND (? IS NULL OR id = ?) ORDER BY rowid DESC LIMIT 1`,
        workspace.id,
        id ?? null,
        id ?? null,
      ) ?? null,
  )

export const listBriefs = inWorkspace.query(({ ctx: { store, workspace } }): ListedBrief[] =>
  store.all(`SELECT ${LISTED} FROM briefs WHERE workspace_id = ? ORDER BY rowid DESC LIMIT 60`, workspace.id),
)
