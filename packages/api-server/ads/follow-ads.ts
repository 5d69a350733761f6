// Looks after the ads that were made here, whether or not a screen shows them: they spend money.
import type { Services } from '../context.ts'
import { lookOften } from '../look-often.ts'
import { Refusal } from '../refusal.ts'
import { readReport } from './read-report.ts'

export const keepAdsInLine = (services: Services) =>
  lookOften({ everySeconds: 300, name: 'ads' }, () => followAds(services))

export async function followAds(services: Services) {
  const workspaces = services.store.all<{ id: string }>(
    `SELECT DISTINCT p.workspace_id AS id FROM publishing p JOIN ads ON ads.workspace_id = p.workspace_id
     WHERE ads.status IN ('active', 'mismatch', 'pending_review') AND p.profile_id IS NOT NULL`,
  )
  for (const { id } of workspaces)
    await readReport(services, id).catch(cause => {
      // It is tried again soon, and the screen that shows ads says it too.
      if (!(cause instanceof Refusal)) throw cause
    })
}
