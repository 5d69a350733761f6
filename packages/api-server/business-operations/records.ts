import type {
  OperationContract,
  OperationDefinition,
  OperationExecution,
  OperationPreparation,
} from '@quorvane/operating-contracts'
import type { ActionStatus } from '../decisions/records.ts'

/** Where an operation's target record is read. "$1" stands for its id. */
export interface OperationTargetSource {
  connectionId: string
  statement: string
}

export interface WorkspaceOperation {
  operationId: string
  versionId: string
  /** Whether it can be prepared now. */
  available: boolean
  definition: OperationDefinition | null
  target: OperationTargetSource
}

/** What the company's tool server offers now. */
export interface OperationCatalog {
  connectionRevision: string
  operations: { contract: OperationContract; schemaHash: string }[]
}

export interface OperationProposal {
  id: string
  actionHash: string
  status: ActionStatus
  preview: { preparation: OperationPreparation } | null
  execution: OperationExecution | null
}

export interface PreparedOperation {
  preparationId: string
  document: OperationPreparation
}
