import { randomUUID } from 'node:crypto'
import {
  cronOfChecks,
  dayIn,
  type ObservationConfig,
  observationConfig,
  startOfDay,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { AutomationRow } from '../automations/automation.ts'
import { findConversationIn } from '../conversations/conversation.ts'
import { chooseModel } from '../engine-models.ts'
import { isInitiative } from '../initiatives/own-record.ts'
import { findSnapshot } from '../insights/insight-snapshot.ts'
import { Refusal } from '../refusal.ts'
import { seenRevision } from '../store/current.ts'
import { requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { saveOnce } from '../store/save-once.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import { promisesOf } from './contract-signals.ts'
import { setNextCheck } from './next-check.ts'
import { findObservation, observationOf, touchObservation } from './observation.ts'

export const saveObservation = inWorkspace
  .input(
    z.object({
      id: idOf('automations').optional(),
      expectedRevision: seenRevision.optional(),
      config: observationConfig,
      requestId,
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): { id: string } =>
    store.write(touch => {
      const { config } = input
      const { id } = saveOnce(store, workspace.id, 'saveObservation', input, {
        id: input.id,
        expectedRevision: input.expectedRevision,
        find: id => findObservation(store, workspace, id),
        revisionOf: row => observationOf(row).observation.revision,
        write(known) {
          requireOwn(store, workspace, config)
          chooseModel(config.engine, config.model)
          const earlier = known && observationOf(known)
          const id = writeObservation(store, touch, workspace.id, { known, earlier, config })
          return { id, revision: (earlier?.observation.revision ?? 0) + 1 }
        },
      })
      return { id }
    }),
  )

function requireOwn(store: Store, workspace: WorkspaceRow, { observation }: ObservationConfig) {
  const { missionId, measures } = observation
  if (missionId && !isInitiative(findConversationIn(store, workspace, missionId)))
    throw new Refusal('BAD_REQUEST', 'An observation belongs to an initiative or to none.')
  for (const { baseline } of measures)
    if (baseline.kind === 'saved') findSnapshot(store, workspace.id, baseline.snapshotId)
}

export const startOfToday = (store: Store, timezone: string) =>
  startOfDay(dayIn(store.now(), timezone), timezone).toISOString()

interface Saved {
  known: AutomationRow | null
  /** What the change starts from; none where it is prepared anew, of which nothing has to stay. */
  earlier: ObservationConfig | null
  revision?: number
  config: ObservationConfig
}

export function writeObservation(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { known, earlier, revision = earlier?.observation.revision ?? 0, config }: Saved,
): string {
  requireNextStatus(earlier, config)
  const { observation } = config
  const kept = new Set(observation.measures.map(measure => measure.id))
  if (earlier?.observation.measures.some(measure => !kept.has(measure.id)))
    throw new Refusal(
      'BAD_REQUEST',
      'A measure is paused or ended, never removed: its findings belong to it.',
    )
  const isActive = observation.status === 'active'
  const today = startOfToday(store, config.timezone)
  // Whoever only changes what was planned without a day sends back the one that it was shown with.
  const isUndated = earlier?.observation.startedAt === null && observation.startedAt === today
  const now = store.now()
  const row: AutomationRow = {
    id: known?.id ?? randomUUID(),
    workspace_id: workspaceId,
    config: JSON.stringify({
      ...config,
      // A schedule that said something else than the check time would follow the wrong one.
      cronExpression: cronOfChecks(observation.checkTime),
      observation: {
        ...observation,
        startedAt: isActive ? (observation.startedAt ?? today) : isUndated ? null : observation.startedAt,
        promises: promisesOf(store, observation.missionId),
        revision: revision + 1,
      },
    }),
    enabled: isActive ? 1 : 0,
    revision: 1,
    next_run_at: null,
    rests_until: null,
    rests_because: null,
    owes_run: 0,
    tool_chosen: 1,
    key_salt: null,
    created_at: known?.created_at ?? now.toISOString(),
    updated_at: now.toISOString(),
  }
  if (known) {
    store.run(
      'UPDATE automations SET config = ?, enabled = ?, updated_at = ? WHERE id = ?',
      row.config,
      row.enabled,
      row.updated_at,
      row.id,
    )
    // It may have moved from one initiative to another.
    if (earlier?.observation.missionId)
      touch({ workspaceId, entity: 'mission', id: earlier.observation.missionId })
  } else store.insert('automations', { ...row })
  setNextCheck(store, row.id)
  touchObservation(store, touch, row)
  return row.id
}

function requireNextStatus(
  earlier: ObservationConfig | null,
  { observation: { status } }: ObservationConfig,
) {
  const before = earlier?.observation.status
  if (before === 'ended')
    throw new Refusal('CONFLICT', 'This observation has ended. Begin a new one to go on observing.')
  const allowed = before === undefined || before === 'planned' ? ['planned', 'active'] : [before]
  if (!allowed.includes(status))
    throw new Refusal('BAD_REQUEST', 'Pause, resume or end an observation in its own room.')
}
