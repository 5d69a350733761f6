// Carries out an approved operation: the record must still be as the founder saw it, but for what they approved beside
// it, and the tool still the one that was approved. Then the tool is called once. Whatever it answers, the record is
// read again, to show what became of it.
import {
  type OperationAction,
  type OperationOutcome,
  type OperationTarget,
  operationAction,
} from '@quorvane/operating-contracts'
import type { ActionRow } from '../decisions/action-row.ts'
import { executor, type Settlement } from '../decisions/executor.ts'
import { requireSettled } from '../decisions/under-way.ts'
import { happened } from '../happenings/happening.ts'
import { findConnection } from '../integrations/connection.ts'
import { askOnce, type Replied } from '../integrations/tool-server/ask-once.ts'
import { catalogOf } from '../integrations/tool-server/catalog.ts'
import { addressOf } from '../integrations/tool-server/company-server.ts'
import { type ToolServer, withToolServer } from '../integrations/tool-server/connect.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { requireFresh, targetOf } from './operation.ts'
import { readTarget } from './target.ts'

const PLACE = '/settings/integrations?open=company-mcp'

export const operationRunner = executor(operationAction, {
  place: (_payload, { id }) => `${PLACE}&action=${id}`,
  tellsDone: true,
  check({ services: { store } }, { preparation }) {
    const { workspaceId, operationId, target } = preparation
    requireFresh(store, preparation)
    requireSettled(
      store,
      workspaceId,
      operationAction,
      ({ preparation: other }) => other.operationId === operationId && other.target.id === target.id,
      PLACE,
    )
  },

  declined: ({ services: { store }, touch, action }) =>
    happened(store, touch, 'operation', 'notDone', action),
  settled({ services: { store }, touch, action }, _, state) {
    if (state !== 'succeeded') happened(store, touch, 'operation', 'notDone', action)
  },

  async outside({ services, action, executionId, tryWrite }, { preparation }) {
    const { workspaceId, definition, target } = preparation
    const row = requireFresh(services.store, preparation)
    // Now, and not after the read: by then the address may be another one.
    const server = findConnection(services.store, workspaceId, 'company-mcp', definition.connectionId)
    const read = () => readTarget(services, workspaceId, targetOf(row), target.id)
    const before = await read()
    if (![target.revision, revisionBeside(services.store, action, preparation)].includes(before.revision))
      throw new Refusal('CONFLICT', changeOf(target, before))
    const replied = await withToolServer(addressOf(services, server), async toolServer => {
      await requireSameTool(toolServer, preparation)
      const { contract, tools } = definition
      const requestKey = contract.requestKeyField && { [contract.requestKeyField]: executionId }
      const given = { ...preparation.arguments, ...requestKey }
      return tryWrite(() => askOnce(toolServer, tools.apply, given, executionId))
    })
    const { reply } = replied
    if (reply?.status === 'rejected')
      return settlement(replied, { reply, before, after: null, confirmation: null })
    const after = await read().catch(() => null)
    const confirmation = !after ? 'unavailable' : after.revision === before.revision ? 'unchanged' : 'changed'
    return settlement(replied, { reply, before, after, confirmation })
  },
})

/**
 * As other operations of the same conversation left the record since the review. Who cancels is often paid back too: an
 * agent asks for both at once, and whichever is done first changes the record for the other. The same operation done
 * meanwhile is no such case: that may be a second payment.
 */
function revisionBeside(
  store: Store,
  { mission_id }: ActionRow,
  { operationId, target }: OperationAction['preparation'],
): OperationTarget['revision'] {
  const doneBeside = store.all<{ outcome: string }>(
    `SELECT outcome FROM actions JOIN executions ON action_id = actions.id
     WHERE mission_id = ? AND status = 'Executed' AND type = ? AND outcome IS NOT NULL
     AND executions.created_at >= ?
     AND payload ->> '$.preparation.target.id' = ? AND payload ->> '$.preparation.operationId' <> ?
     ORDER BY executions.rowid`,
    mission_id,
    operationAction.type,
    target.readAt,
    target.id,
    operationId,
  )
  return doneBeside.reduce((revision, { outcome }) => {
    const { before, after } = JSON.parse(outcome) as OperationOutcome
    return after && before?.revision === revision ? after.revision : revision
  }, target.revision)
}

async function requireSameTool(toolServer: ToolServer, { definition }: OperationAction['preparation']) {
  const { operations } = catalogOf(await toolServer.tools())
  const isSame = operations.some(
    ({ tool, schemaHash }) => tool === definition.tools.apply && schemaHash === definition.schemaHash,
  )
  if (!isSame)
    throw new Refusal(
      'CONFLICT',
      'The tool server changed this operation since you approved it. Nothing was done.',
    )
}

function settlement(replied: Replied, outcome: OperationOutcome): Settlement {
  if (!replied.reply)
    return {
      state: 'unconfirmed',
      summary: `The tool server ${replied.fault}, so nobody knows what it did. Look at the record, then say here what you found.`,
      outcome,
    }
  const { status, message } = replied.reply
  const said = message ? ` It says: ${message}` : ''
  switch (status) {
    case 'applied':
      return { state: 'succeeded', summary: `The tool server made the change.${said}`, outcome }
    case 'already_applied':
      return { state: 'succeeded', summary: `The tool server had made this change before.${said}`, outcome }
    case 'rejected':
      return { state: 'failed', summary: `The tool server refused, and changed nothing.${said}`, outcome }
  }
}

function changeOf(seen: OperationTarget, now: OperationTarget): string {
  const changed = Object.keys({ ...seen.facts, ...now.facts }).filter(
    fact => seen.facts[fact] !== now.facts[fact],
  )
  const which = changed.length ? ` (${changed.join(', ').replaceAll('_', ' ').slice(0, 200)})` : ''
  return `The record changed since you reviewed it${which}. Nothing was done. Prepare a new review.`
}
