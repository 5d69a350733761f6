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
  // Video projects and generated assets are kept once their studios are here.
  return { video: 0, assets: 0, growth, sales }
})
