import type { ObservationConfig } from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { AutomationRow } from '../automations/automation.ts'
import { setEnabled } from '../automations/save-automation.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { idOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import { setNextCheck } from './next-check.ts'
import { findObservation, MISSION, observationOf, touchObservation } from './observation.ts'

export const setObservationStatus = inWorkspace
  .input(
    z.object({
      id: idOf('automations'),
      expectedRevision: seenRevision,
      status: z.enum(['active', 'paused', 'ended']),
      closingNote: z.string().max(12_000).optional(),
      /** Automations of the same initiative that have nothing left to do either. */
      stopAutomationIds: z.array(idOf('automations')).max(100).default([]),
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): void => {
    const { id, expectedRevision, status, closingNote, stopAutomationIds } = input
    store.write(touch => {
      const row = findObservation(store, workspace, id)
      const { observation } = observationOf(row)
      // Asked again, because the answer got lost.
      if (observation.status === status && observation.revision === expectedRevision + 1) return
      requireCurrent(observation.revision, expectedRevision)
      if (observation.status === 'ended') throw new Refusal('CONFLICT', 'This observation has ended already.')
      if (observation.status === 'planned' && status !== 'ended')
        throw new Refusal('BAD_REQUEST', 'Start this observation from its setup.')
      if (status !== 'ended') return setStatus(store, touch, row, { status })
      for (const automation of stopAutomationIds) setEnabled(store, touch, workspace, automation, false)
      endObservation(store, touch, row, closingNote)
    })
  })

function setStatus(
  store: Store,
  touch: Touch,
  row: AutomationRow,
  changed: Pick<ObservationConfig['observation'], 'status'> & { closingNote?: string | null },
) {
  const config = observationOf(row)
  const observation = { ...config.observation, ...changed, revision: config.observation.revision + 1 }
  store.run(
    'UPDATE automations SET config = ?, enabled = ?, updated_at = ? WHERE id = ?',
    JSON.stringify({ ...config, observation }),
    changed.status === 'active' ? 1 : 0,
    store.now().toISOString(),
    row.id,
  )
  setNextCheck(store, row.id)
  touchObservation(store, touch, row)
}

function endObservation(store: Store, touch: Touch, row: AutomationRow, closingNote?: string) {
  setStatus(store, touch, row, { status: 'ended', closingNote: closingNote || null })
  stopRuns(store, touch, row)
}

/** Nobody asks any more what an abandoned initiative was watched for. */
export function endObservationsOf(store: Store, touch: Touch, missionId: string, closingNote: string) {
  for (const row of store.all<AutomationRow>(`SELECT * FROM automations WHERE ${MISSION} = ?`, missionId))
    if (observationOf(row).observation.status !== 'ended') endObservation(store, touch, row, closingNote)
}

export const stopObservationCheck = inWorkspace
  .input(z.object({ id: idOf('automations') }))
  .mutation(({ ctx: { store, workspace }, input }): void =>
    store.write(touch => stopRuns(store, touch, findObservation(store, workspace, input.id))),
  )

function stopRuns(store: Store, touch: Touch, row: AutomationRow) {
  const open = store.all<{ id: string }>(
    `SELECT DISTINCT c.id FROM conversations c JOIN runs r ON r.conversation_id = c.id
     WHERE c.subject_id = ? AND r.finished_at IS NULL`,
    row.id,
  )
  touchObservation(store, touch, row)
  for (const conversation of open) stopTurns(store, touch, conversation.id, 'founder')
}
