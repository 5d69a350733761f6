import { randomUUID } from 'node:crypto'
import { contentProgram, isPublishable } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { nextTime, timezoneOf } from '../account/clock.ts'
import { findConversationIn } from '../conversations/conversation.ts'
import { Refusal } from '../refusal.ts'
import { accountsState } from '../social/social-accounts.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { saveOnce } from '../store/save-once.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { findFormat } from './formats.ts'
import { changeState, editedOf, findProgram, type ProgramRow, programRecord } from './program.ts'
import type { ContentProgram } from './records.ts'
import { cursorIn } from './topics.ts'

export const listContentPrograms = inWorkspace.query(({ ctx: { store, workspace } }): ContentProgram[] =>
  store
    .all<ProgramRow>('SELECT * FROM content_programs WHERE workspace_id = ? ORDER BY rowid', workspace.id)
    .map(row => programRecord(store, row)),
)

export const getContentProgram = inWorkspace
  .input(z.object({ id: idOf('content_programs') }))
  .query(({ ctx: { store, workspace }, input }) =>
    programRecord(store, findProgram(store, workspace.id, input.id)),
  )

export const saveContentProgram = inWorkspace
  .input(
    z.object({
      id: idOf('content_programs').optional(),
      expectedRevision: seenRevision.optional(),
      document: contentProgram,
      /** How many of the topics, from the first, were filmed already. */
      runtimeTopicCursor: z.number().int().nonnegative().optional(),
      requestId,
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): ContentProgram => {
    const { document } = input
    return store.write(touch => {
      const { id } = saveOnce(store, workspace.id, 'saveContentProgram', input, {
        id: input.id,
        expectedRevision: input.expectedRevision,
        find: id => findProgram(store, workspace.id, id),
        revisionOf: row => row.revision,
        write(known) {
          if (known?.state === 'active' || known?.state === 'ended')
            throw new Refusal('CONFLICT', 'Only a draft or a paused program can be changed.')
          if (document.missionId) findConversationIn(store, workspace, document.missionId)
          for (const formatId of document.formatIds) findFormat(store, workspace.id, formatId)
          nextTime(document.cronExpression, timezoneOf(store, workspace.id), store.now())
          const place = { id: known?.id ?? randomUUID(), revision: (known?.revision ?? 0) + 1 }
          if (known)
            store.run(
              'UPDATE content_programs SET document = ?, revision = ?, topic_cursor = ? WHERE id = ?',
              JSON.stringify(document),
              place.revision,
              input.runtimeTopicCursor ??
                cursorIn(document.topics, editedOf(known).topics, known.topic_cursor),
              place.id,
            )
          else
            store.insert('content_programs', {
              ...place,
              workspace_id: workspace.id,
              state: 'draft',
              document: JSON.stringify(document),
              created_at: store.now().toISOString(),
            })
          touch({ workspaceId: workspace.id, entity: 'social', id: place.id })
          return place
        },
      })
      return programRecord(store, findProgram(store, workspace.id, id))
    })
  })

const LEADS_TO: Record<ProgramRow['state'], ProgramRow['state'][]> = {
  draft: ['active'],
  active: ['paused', 'ended'],
  paused: ['active', 'ended'],
  ended: [],
}

export const setContentProgramState = inWorkspace
  .input(
    z.object({
      programId: idOf('content_programs'),
      expectedRevision: seenRevision,
      state: z.enum(['active', 'paused', 'ended']),
    }),
  )
  .mutation(
    ({ ctx: { store, workspace }, input: { programId, expectedRevision, state } }): ContentProgram =>
      store.write(touch => {
        const row = findProgram(store, workspace.id, programId)
        // Pressed twice, or the answer got lost.
        if (row.state === state) return programRecord(store, row)
        requireCurrent(row.revision, expectedRevision)
        if (!LEADS_TO[row.state].includes(state))
          throw new Refusal('CONFLICT', `This program is ${row.state}, so it can’t be ${state}.`)
        if (state === 'active') requireReady(store, row)
        changeState(store, touch, row, state)
        return programRecord(store, findProgram(store, workspace.id, row.id))
      }),
  )

/** An active programme produces by itself, so what it lacks is said before. */
function requireReady(store: Store, row: ProgramRow) {
  const { topics, destinations } = editedOf(row)
  const { accounts, selectedIds } = accountsState(store, row.workspace_id)
  const canPublish = ({ accountId }: { accountId: string }) =>
    selectedIds.includes(accountId) && accounts.some(one => one.id === accountId && isPublishable(one))
  const refuse = (message: string) => {
    throw new Refusal('PRECONDITION_FAILED', message)
  }
  if (!topics.length) refuse('List at least one topic first.')
  if (!destinations.length) refuse('Choose a publishing account first.')
  if (!destinations.every(canPublish))
    refuse('Its publishing account can’t publish now. Connect it again, or choose another one.')
}
