import { randomUUID } from 'node:crypto'
import { type ContentFormatDocument, contentFormat } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { requireMedia } from '../media/attached.ts'
import { notFound } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { ContentFormat } from './records.ts'

interface FormatRow {
  id: string
  workspace_id: string
  document: string
}

const recordOf = ({ id, document }: FormatRow): ContentFormat => ({
  id,
  document: JSON.parse(document) as ContentFormatDocument,
})

export function findFormat(store: Store, workspaceId: string, id: string): ContentFormat {
  const row = store.get<FormatRow>(
    'SELECT * FROM content_formats WHERE id = ? AND workspace_id = ?',
    id,
    workspaceId,
  )
  if (!row) throw notFound('format')
  return recordOf(row)
}

export const listContentFormats = inWorkspace.query(({ ctx: { store, workspace } }): ContentFormat[] =>
  store
    .all<FormatRow>('SELECT * FROM content_formats WHERE workspace_id = ? ORDER BY rowid', workspace.id)
    .map(recordOf),
)

/** A format stays as it was saved: what was produced by it can be told by its id. */
export const saveContentFormat = inWorkspace
  .input(z.object({ document: contentFormat, requestId }))
  .mutation(({ ctx: { store, workspace }, input }): { id: string } =>
    store.write(touch =>
      once(store, workspace.id, 'saveContentFormat', input, () => {
        requireMedia(store, workspace.id, input.document.referenceMediaIds)
        const id = randomUUID()
        store.insert('content_formats', {
          id,
          workspace_id: workspace.id,
          document: JSON.stringify({ ...input.document, archived: false }),
          created_at: store.now().toISOString(),
        })
        touch({ workspaceId: workspace.id, entity: 'social', id })
        return { id }
      }),
    ),
  )
