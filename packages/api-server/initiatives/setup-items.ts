// What an initiative leaves behind that goes on by itself.
import { type AutomationRow, configOf } from '../automations/automation.ts'
import { MISSION, observationOf } from '../observations/observation.ts'
import type { Store } from '../store/store.ts'
import type { SetupItem } from './records.ts'

export const setupItems = (store: Store, missionId: string): SetupItem[] => [
  ...automationsOf(store, missionId).map(automation => ({ kind: 'automation' as const, ...automation })),
  ...store
    .all<AutomationRow>(`SELECT * FROM automations WHERE ${MISSION} = ? ORDER BY rowid`, missionId)
    .map(row => {
      const { name, observation } = observationOf(row)
      return { id: row.id, kind: 'observation' as const, name, status: observation.status }
    }),
]

/** Automations belong to an initiative by a link from it. */
export const automationsOf = (store: Store, missionId: string) =>
  store
    .all<AutomationRow>(
      `SELECT a.* FROM links l JOIN automations a ON a.id = l.ref
       WHERE l.conversation_id = ? AND l.kind = 'automation' ORDER BY l.rowid`,
      missionId,
    )
    .map(row => ({ id: row.id, name: configOf(row).name, enabled: row.enabled === 1 }))
