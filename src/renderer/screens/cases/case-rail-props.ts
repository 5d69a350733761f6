import type { CxCase } from '../../data/cases.model.ts'
import type { CaseActions } from './case-actions.data.ts'
import type { useStatusChange } from './use-status-change.ts'

export interface CaseRailProps {
  record: CxCase
  actions: CaseActions
  status: ReturnType<typeof useStatusChange>
  /** Why no status can be set in the source. */
  blocked: string | null
  busy: boolean
  percent: number
  onRefresh(): void
}
