import { randomUUID } from 'node:crypto'
import type { Store } from '../store/store.ts'

/** A row in every table that nothing else of the fixture reaches. Inside a write. */
export function fillRest(store: Store, workspaceId: string, missionId: string, marker: string) {
  const own = { workspace_id: workspaceId }
  const at = store.now().toISOString()
  const ad = store.get<{ id: string }>('SELECT id FROM ads WHERE workspace_id = ?', workspaceId)!
  const policy = { version: 1, revision: 0, mode: 'per_generation', paused: false, marker }
  store.insert('ad_ceilings', { ...own, currency: marker, cents: 1, revision: 1 })
  store.insert('ad_spend', { ...own, ad_id: ad.id, day: at.slice(0, 10), cents: 1 })
  store.insert('creative_policies', { ...own, policy: JSON.stringify(policy) })
  store.insert('former_connections', { ...own, slug: marker, id: randomUUID() })
  store.insert('initiatives', { ...own, id: missionId, non_goals: JSON.stringify([marker]) })
  store.insert('outcomes', {
    ...own,
    id: randomUUID(),
    mission_id: missionId,
    verdict: 'achieved',
    chosen: 'achieved',
    summary: marker,
    created_at: at,
  })
  store.insert('pinned_metrics', { ...own, metric_id: marker })
  store.insert('daily_numbers', { ...own, metric_id: marker, asked_as: '', asked_at: at, answered: 'failed' })
  store.insert('support_imports', { ...own, source: marker })
  store.insert('visual_languages', {
    ...own,
    revision: marker,
    language: JSON.stringify({ marker }),
    stored_at: at,
  })
}
