// How agents come to a business operation: they see what is registered, prepare one on one record, and ask the founder.
import { fieldsToFill, type OperationPreparation, operationAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { byClock } from '../text.ts'
import { operationRecord, operationsOf } from './operation.ts'
import { preparationInput, prepareOperation } from './prepare-operation.ts'
import { proposeOperation } from './propose-operation.ts'

export const listOperations = agentTool({
  name: 'list_operations',
  description:
    'The business operations that the founder registered, such as a refund or a credit, each with the fields of its arguments. “targetField” names the one that holds the ID of the one record it changes.',
  readOnly: true,
  input: z.object({}),
  run: ({ services: { store }, conversation }) =>
    operationsOf(store, conversation.workspace_id).flatMap(row => {
      const { operationId, versionId, available, definition } = operationRecord(store, row)
      if (!definition?.enabled) return []
      const { title, description, effects, targetField } = definition.contract
      const fields = fieldsToFill(definition.contract)
      return { operationId, versionId, available, title, description, effects, targetField, fields }
    }),
})

export const prepareOperationTool = agentTool({
  name: 'prepare_operation',
  description:
    'Check the arguments of a business operation and read the record that it would change, as it is now. Changes nothing. Compare the record with what you know before you propose, and with “earlier”: the last proposals for the same record, also of other operations, with what became of each. A customer who writes twice is not owed twice.',
  // It keeps a review that nobody sees until it is proposed.
  readOnly: true,
  isOutside: true,
  input: preparationInput,
  async run({ services, conversation }, input) {
    const { preparationId, document } = await prepareOperation(services, conversation.workspace_id, input)
    const { arguments: given, target, expiresAt } = document
    const earlier = earlierProposals(services.store, conversation.workspace_id, document)
    return { preparationId, arguments: given, target, earlier, expiresAt }
  },
})

/**
 * The record itself may not show them, as a refund, and they may have been asked for in another talk, or as a credit. What
 * another operation calls by the same id and name is the same record: by its id alone, it may be one of another kind.
 */
const earlierProposals = (store: Store, workspaceId: string, { operationId, target }: OperationPreparation) =>
  store
    .all<ActionRow>(
      `SELECT * FROM actions WHERE workspace_id = ? AND type = ? AND status <> 'Superseded'
       AND payload ->> '$.preparation.target.id' = ?
       AND (payload ->> '$.preparation.operationId' = ? OR payload ->> '$.preparation.target.label' = ?)
       ORDER BY rowid DESC LIMIT 5`,
      workspaceId,
      operationAction.type,
      target.id,
      operationId,
      target.label,
    )
    .map(({ status, created_at, decided_at, payload }) => {
      const { definition, arguments: given } = JSON.parse(payload).preparation as OperationPreparation
      // As letters are told, which it is held against.
      const at = byClock(decided_at ?? created_at, timezoneOf(store, workspaceId))
      return { operation: definition.contract.title, status, at, arguments: given }
    })

export const proposeOperationTool = agentTool({
  name: 'propose_operation',
  description:
    'Ask the founder to carry out a prepared business operation, exactly as prepared. You are told here what became of it. If it isn’t done, your answer to the customer no longer lies ready: report their case again.',
  input: z.object({ preparationId: idOf('operation_preparations') }),
  run: ({ services, touch, conversation }, { preparationId }) =>
    proposeOperation(
      services,
      touch,
      { workspaceId: conversation.workspace_id, missionId: conversation.id },
      preparationId,
    ),
})
