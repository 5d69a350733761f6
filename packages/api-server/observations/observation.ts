import type { ObservationConfig } from '@quorvane/operating-contracts'
import type { AutomationRow } from '../automations/automation.ts'
import { notFound } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import type { Store, Touch } from '../store/store.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import type { ObservationCheck, ObservationReading } from './records.ts'

/** Both the column and its index read it like this. */
export const MISSION = `json_extract(config, '$.observation.missionId')`
export const IS_OBSERVATION = `json_extract(config, '$.observation') IS NOT NULL`

export const observationOf = (row: Pick<AutomationRow, 'config'>) =>
  JSON.parse(row.config) as ObservationConfig

export function findObservation(store: Store, workspace: WorkspaceRow, id: string): AutomationRow {
  const row = owned<AutomationRow>(store, workspace.owner_id, 'automations', id, 'observation')
  if (row.workspace_id !== workspace.id || !observationOf(row).observation) throw notFound('observation')
  return row
}

/** One check: what was read for it, and what the agent found once it has reported. */
export interface CheckRow {
  run_id: string
  workspace_id: string
  automation_id: string
  kind: ObservationCheck['kind']
  /** `ObservationConfig` as it stood. */
  definition: string
  /** `ObservationReading[]` */
  readings: string
  /** `ObservationCheck`; none until the agent has reported. */
  record: string | null
}

export const readingsOf = (row: CheckRow) => JSON.parse(row.readings) as ObservationReading[]
export const checkOf = (row: CheckRow) => JSON.parse(row.record!) as ObservationCheck

/** An observation shows in its own lists and in the initiative that it watches. */
export function touchObservation(store: Store, touch: Touch, row: AutomationRow) {
  const { missionId } = observationOf(
    store.get<AutomationRow>('SELECT * FROM automations WHERE id = ?', row.id)!,
  ).observation
  touch({ workspaceId: row.workspace_id, entity: 'observation', id: row.id })
  if (missionId) touch({ workspaceId: row.workspace_id, entity: 'mission', id: missionId })
}
