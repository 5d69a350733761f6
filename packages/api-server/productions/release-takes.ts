// Takes that were asked for before an allowance covered them go out once one does.
import { generateMediaAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { lookOften } from '../look-often.ts'
import { Refusal } from '../refusal.ts'
import { approveWithin, beyondAllowance } from './allowance.ts'
import { runById } from './run.ts'

export const keepReleasing = (services: Services) =>
  lookOften({ everySeconds: 15, name: 'productions' }, () => releaseTakes(services))

/**
 * The oldest first. What no allowance covers goes on waiting for a yes of its own, and so does what was asked for under
 * another approval mode.
 */
export function releaseTakes(services: Services) {
  const { store } = services
  const waiting = store.all<ActionRow & { owner_id: string }>(
    `SELECT a.*, w.owner_id FROM actions a
       JOIN creative_runs r ON r.id = a.mission_id JOIN workspaces w ON w.id = a.workspace_id
       JOIN creative_policies p ON p.workspace_id = a.workspace_id
     WHERE a.type = ? AND a.status = 'Pending' AND r.paused = 0 AND r.authorization_action_id IS NOT NULL
       AND ifnull(a.created_at >= p.mode_since, 1)
     ORDER BY a.created_at`,
    generateMediaAction.type,
  )
  for (const take of waiting) {
    const run = runById(store, take.mission_id!)!
    if (beyondAllowance(store, run, take)) continue
    try {
      approveWithin(services, take.owner_id, run, take)
    } catch (cause) {
      // Today's limit may be used up, or fal not connected.
      if (!(cause instanceof Refusal)) throw cause
    }
  }
}
