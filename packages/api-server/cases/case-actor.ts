// Carries out what the founder approved for a case: the conversation must still be as the founder read it.
import { type CaseCommand, caseAction } from '@quorvane/operating-contracts'
import { executor, type Settlement } from '../decisions/executor.ts'
import { requireSettled } from '../decisions/under-way.ts'
import type { SourceConversation } from '../integrations/tool-server/support-tools.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { type CaseRow, findCase } from './case.ts'
import { addCaseEvent } from './case-events.ts'
import { changeCase } from './change-case.ts'
import { isMailbox, sourceOfCase, withSupportSource } from './known-sources.ts'
import { keepConversation, revisionOf } from './receive-case.ts'
import { hasHappened } from './shown.ts'
import type { SupportSource } from './support-source.ts'

const placeOf = (caseId: string) => `/operations?case=${caseId}`

export const caseActor = executor(caseAction, {
  place: ({ toolInput }) => placeOf(toolInput.caseId),
  check: ({ services: { store }, action }, { toolInput }) =>
    requireActionable(store, findCase(store, action.workspace_id, toolInput.caseId)),

  async outside({ services, action, executionId, tryWrite }, { toolInput }): Promise<Settlement> {
    const { store } = services
    const { command } = toolInput
    const row = findCase(store, action.workspace_id, toolInput.caseId)
    const known = sourceOfCase(store, row)
    const place = { workspaceId: row.workspace_id, source: known.address }
    const keep = (conversation: SourceConversation) =>
      store.write(touch => keepConversation(store, touch, place, conversation, { wakes: true }))
    return withSupportSource(services, known, async source => {
      const id = row.external_id!
      const before = await source.conversation(id).catch(cause => {
        // What was merged or deleted there can be closed here alone.
        if (isGone(cause) && closes(source, command)) return null
        throw cause
      })
      if (!before) {
        const close = { state: 'resolved' as const }
        store.write(touch => changeCase(store, touch, findCase(store, row.workspace_id, row.id), close))
        return {
          state: 'succeeded',
          summary: 'The support source no longer has this conversation, so the case was closed here.',
        }
      }
      if (revisionOf(before) !== toolInput.sourceRevision) {
        keep(before)
        throw new Refusal(
          'CONFLICT',
          'The conversation changed in the support source, so nothing was sent. Read it again.',
        )
      }
      const replied = await tryWrite(() => source.carryOut(before, command, executionId))
      if (replied.reply?.status === 'rejected') {
        const { message } = replied.reply
        return {
          state: 'failed',
          summary: `The support source refused.${message ? ` It says: ${message}` : ''}`,
        }
      }
      const known = new Set(before.messages.map(message => message.id))
      const after = await source.conversation(id).catch(() => null)
      if (after) keep(after)
      if (replied.reply || (after && hasHappened(command, of => known.has(of), after)))
        return { state: 'succeeded', summary: '' }
      return {
        state: 'unconfirmed',
        summary: `The support source ${replied.fault}, so nobody knows whether it happened. Look there, then say in the case what you found.`,
      }
    })
  },

  settled({ services: { store }, action, touch }, { toolInput: { caseId, command } }, state) {
    const row = findCase(store, action.workspace_id, caseId)
    touch({ workspaceId: row.workspace_id, entity: 'case', id: row.id })
    if (state !== 'succeeded') return
    addCaseEvent(store, touch, row, {
      kind: 'action_receipt',
      author: 'system',
      body: receiptOf(command, row),
      metadata: { actionId: action.id },
    })
    if (command.kind === 'set_status' && row.state === 'resolved')
      store.run(`UPDATE cases SET outcome = 'founder_closed' WHERE id = ?`, row.id)
  },
})

function receiptOf({ kind }: CaseCommand, { source }: CaseRow): string {
  if (kind === 'set_status') return 'The status was changed.'
  // A letter may still come back.
  return isMailbox(source ?? '') ? 'The reply was sent.' : 'The reply was delivered.'
}

const isGone = (cause: unknown) => cause instanceof Refusal && cause.code === 'NOT_FOUND'

const closes = ({ can }: SupportSource, command: CaseCommand) =>
  command.kind === 'set_status' &&
  can.statuses.some(({ value, category }) => value === command.status && category === 'closed')

/** Nothing is asked of a source while it may still be doing the last thing. */
export function requireActionable(store: Store, row: CaseRow) {
  sourceOfCase(store, row)
  requireSettled(
    store,
    row.workspace_id,
    caseAction,
    ({ toolInput }) => toolInput.caseId === row.id,
    placeOf(row.id),
  )
}
