import type { ActionType, LedgerAction } from '@quorvane/api-server'

/** An action in an Initiative's ledger. */

export interface MissionDecision {
  id: string
  title: string
  kind: ActionType
  status: string
  operationExecution: LedgerAction['operationExecution']
  at: string
  reason: string | null
  pending: boolean
  href: string | null
}
