import { inWorkspace } from '../trpc.ts'
import type { SurfaceCounts } from './records.ts'

export const listSurfaceCounts = inWorkspace.query(({ ctx: { store, workspace } }): SurfaceCounts => {
  const growth = store.get<{ count: number }>(
    `SELECT count(*) AS count FROM conversations WHERE workspace_id = ? AND kind = 'growth'`,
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
  // Generated assets are kept once their studio is here.
  return { video, assets: 0, growth, sales }
})
