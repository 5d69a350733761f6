// A business operation as the server answers it: crediting a customer of a sailing school.
import type { OperationProposal, WorkspaceOperation } from '@quorvane/api-server'
import type {
  OperationContract,
  OperationDefinition,
  OperationExecution,
  OperationPreparation,
  OperationTarget,
} from '@quorvane/operating-contracts'

const id = (last: number) => `00000000-0000-4000-8000-${String(last).padStart(12, '0')}`
export const TOOL_SERVER = id(1)
export const DATABASE = id(2)

export const CREDIT: OperationContract = {
  schemaVersion: 1,
  key: 'grant_credit',
  title: 'Grant credit',
  description: 'Adds lessons to an account.',
  targetField: 'account',
  fields: [
    { key: 'account', label: 'Account', required: true, type: 'identity' },
    { key: 'lessons', label: 'Lessons', required: true, type: 'integer', minimum: 1, maximum: 20 },
    { key: 'toString', label: 'Bonus', required: false, type: 'integer', minimum: 0, maximum: 5 },
    { key: 'kind', label: 'Kind', required: false, type: 'enum', options: ['Goodwill', 'Refund'] },
    { key: 'tell', label: 'Tell the customer', required: true, type: 'boolean' },
    { key: 'request', label: 'Request', required: true, type: 'text', maxLength: 64 },
  ],
  effects: ['credit_balance'],
  requestKeyField: 'request',
}

const definition: OperationDefinition = {
  schemaVersion: 1,
  enabled: true,
  connectionId: TOOL_SERVER,
  connectionRevision: 'r'.repeat(64),
  contract: CREDIT,
  tools: { apply: 'grant_credit' },
  schemaHash: 's'.repeat(64),
  targetQuery: { queryId: id(3), versionId: id(4) },
  verifiedAt: '2026-03-02T12:00:00Z',
}

export const workspaceOperation = (own: Partial<WorkspaceOperation> = {}): WorkspaceOperation => ({
  operationId: id(5),
  versionId: id(6),
  available: true,
  definition,
  target: { connectionId: DATABASE, statement: ' SELECT 1 ' },
  ...own,
})

export const target = (facts: OperationTarget['facts']): OperationTarget => ({
  id: 'account-7',
  label: 'Mia Holm',
  revision: null,
  facts,
  readAt: '2026-03-02T12:00:00Z',
})

export const preparation = (own: Partial<OperationPreparation> = {}): OperationPreparation => ({
  schemaVersion: 1,
  workspaceId: id(7),
  operationId: id(5),
  operationVersionId: id(6),
  definition,
  arguments: { account: 'account-7', lessons: 3, tell: false },
  target: target({ credit_balance: '2', note: null }),
  preparedAt: '2026-03-02T12:00:00Z',
  expiresAt: '2100-01-01T00:00:00Z',
  ...own,
})

export const operationAction = (document = preparation()) => ({
  preparationId: id(8),
  preparationVersionId: id(9),
  preparation: document,
})

export const execution = (own: Partial<OperationExecution> = {}): OperationExecution => ({
  id: id(10),
  state: 'succeeded',
  attempts: 1,
  summary: '',
  updatedAt: '2026-03-02T12:00:00Z',
  outcome: null,
  resolvedBy: 'source',
  ...own,
})

export const proposal = (own: Partial<OperationProposal> = {}): OperationProposal => ({
  id: id(11),
  actionHash: 'a'.repeat(64),
  status: 'Pending',
  preview: { preparation: preparation() },
  execution: null,
  ...own,
})
