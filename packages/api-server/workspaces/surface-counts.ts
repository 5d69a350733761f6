import { publishingOf } from '../social/publishing.ts'
import { inWorkspace } from '../trpc.ts'
import type { SurfaceCounts } from './records.ts'

export const listSurfaceCounts = inWorkspace.query(({ ctx: { store, workspace } }): SurfaceCounts => {
  // What runs in public needs its place in the rail, also without a conversation about it. So do customers who write there.
  const accounts = publishingOf(store, workspace.id)?.selectedIds.length ?? 0
  const growth = store.get<{ count: number }>(
    `SELECT (SELECT count(*) FROM conversations WHERE workspace_id = w.id AND kind = 'growth')
       + (SELECT count(*) FROM social_posts p WHERE workspace_id = w.id AND EXISTS (
           SELECT 1 FROM json_each(p.deliveries) WHERE json_extract(value, '$.status') = 'published'))
       + (SELECT count(*) FROM ads WHERE workspace_id = w.id AND status IN ('active', 'mismatch'))
       + (SELECT count(*) FROM content_programs WHERE workspace_id = w.id) AS count
     FROM workspaces w WHERE w.id = ?`,
    workspace.id,
  )!.count
  const sales = store.get<{ count: number }>(
    `SELECT count(*) AS count FROM sales_records WHERE workspace_id = ? AND kind <> 'pipeline'`,
    workspace.id,
  )!.count
  const video = store.get<{ count: number }>(
    'SELECT count(*) AS count FROM video_projects WHERE workspace_id = ?',
    workspace.id,
  )!.count
  const assets = store.get<{ count: number }>(
    'SELECT count(*) AS count FROM generations WHERE workspace_id = ? AND media_id IS NOT NULL',
    workspace.id,
  )!.count
  return { video, assets, growth: growth || accounts, sales }
})
