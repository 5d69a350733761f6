// One yes for all videos of one brief, within limits: what the agent asks for beneath them goes out without another.
import {
  allowRunAction,
  type CreativeAllowance,
  creativeAllowance,
  generateMediaAction,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { policyOf } from '../creative/spending.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { decide } from '../decisions/decide-action.ts'
import { withdrawQueued } from '../decisions/execution.ts'
import { executor } from '../decisions/executor.ts'
import { propose, supersede } from '../decisions/propose.ts'
import { notFound, Refusal } from '../refusal.ts'
import { actionHash } from '../store/canonical-json.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { usedOf } from './costs.ts'
import { briefOf, briefVersion, type CreativeRunRow, changeRun, findRun } from './run.ts'

export const hasExpired = (store: Store, { expiresAt }: CreativeAllowance) =>
  Date.parse(expiresAt) <= store.now().getTime()

/** Refuses what the founder's settings don't allow now; asked when it is proposed and when it is approved. */
function requireFit(store: Store, run: CreativeRunRow, allowance: CreativeAllowance) {
  const { mode, paused, defaultTaskLimitCents, maxAttempts } = policyOf(store, run.workspace_id)
  const refuse = (message: string) => {
    throw new Refusal('PRECONDITION_FAILED', message)
  }
  if (mode !== 'bounded_task') refuse('Bounded production is off in Settings.')
  if (paused) refuse('New creative spending is paused in Settings.')
  if (allowance.subjectVersionId !== briefVersion(run)) refuse('This allowance is for another brief.')
  if (allowance.maxCostCents > defaultTaskLimitCents || allowance.maxAttempts > maxAttempts)
    refuse('This goes beyond the limits in Settings.')
  if (hasExpired(store, allowance)) refuse('This allowance has expired.')
  const known = briefOf(run).referenceMediaIds
  if (allowance.referenceMediaIds.some(id => !known.includes(id)))
    refuse('An allowance covers the references of its brief alone.')
}

export const proposeCreativeAllowance = inWorkspace
  .input(z.object({ allowance: creativeAllowance }))
  .mutation(({ ctx, input: { allowance } }): void =>
    ctx.store.write(touch => {
      const { store, workspace } = ctx
      const run = findRun(store, workspace.id, allowance.subjectId)
      requireFit(store, run, allowance)
      const place = { workspaceId: workspace.id, missionId: run.id }
      const payload = { allowance, runTitle: briefOf(run).title }
      // Pressed twice, or the answer got lost: the one that waits is the same.
      const waits = store.get(
        `SELECT 1 FROM actions WHERE mission_id = ? AND action_hash = ? AND status = 'Pending'`,
        run.id,
        actionHash(payload),
      )
      if (waits) return
      supersede(store, touch, place, allowRunAction)
      propose(ctx, touch, place, allowRunAction, payload)
    }),
  )

export const runAllower = executor(allowRunAction, {
  local({ services: { store }, action }, { allowance }) {
    const run = findRun(store, action.workspace_id, allowance.subjectId)
    requireFit(store, run, allowance)
    changeRun(store, run.id, { authorization_action_id: action.id }, { raises: false })
    // Its agent would ask for them again, now that it may, and both would be paid.
    return 'The agent may generate within this allowance. Takes that were asked for before and that it covers go out by themselves.'
  },
})

export const revokeCreativeAllowance = inWorkspace
  .input(z.object({ actionId: idOf('actions') }))
  .mutation(({ ctx, input: { actionId } }): void =>
    ctx.store.write(touch => {
      const { store, workspace } = ctx
      const revoked = store.run(
        `UPDATE actions SET status = 'Superseded', result_summary = 'Revoked by the founder.'
         WHERE id = ? AND workspace_id = ? AND type = ? AND status = 'Executed'`,
        actionId,
        workspace.id,
        allowRunAction.type,
      )
      if (!revoked) throw notFound('allowance')
      const { mission_id: runId } = store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', actionId)!
      withdrawQueued(store, touch, 'mission_id = ?', runId!)
      touch({ workspaceId: workspace.id, entity: 'action', id: actionId, missionId: runId })
    }),
  )

/**
 * Whether nobody knows what came of another take of the scene, or knew when this one was asked for and that one was made
 * after all: this one may only stand in for it, and both would be paid.
 */
const mayRepeat = (store: Store, take: ActionRow) =>
  store.get(
    `SELECT 1 FROM actions take JOIN actions other ON other.mission_id = take.mission_id
       JOIN generations g ON g.action_id = other.id JOIN executions e ON e.action_id = other.id
     WHERE take.id = ?
       AND other.payload ->> '$.request.studioProjectId' = take.payload ->> '$.request.studioProjectId'
       AND other.payload ->> '$.request.studioSceneId' = take.payload ->> '$.request.studioSceneId'
       AND (e.state = 'unconfirmed'
         OR (e.state = 'succeeded' AND g.submitted_at <= take.created_at AND take.created_at < e.updated_at))`,
    take.id,
  ) !== undefined

/** Why a paid video needs a yes of its own; null when the allowance of its run covers it. */
export function beyondAllowance(store: Store, run: CreativeRunRow, take: ActionRow): string | null {
  if (mayRepeat(store, take))
    return 'An earlier take of this scene is unconfirmed, and may have been made and paid for.'
  const { request, quote } = generateMediaAction.payload.parse(JSON.parse(take.payload))
  const action =
    run.authorization_action_id &&
    store.get<ActionRow>(
      `SELECT * FROM actions WHERE id = ? AND status = 'Executed'`,
      run.authorization_action_id,
    )
  if (!action) return 'No allowance is approved for this brief.'
  const { allowance } = allowRunAction.payload.parse(JSON.parse(action.payload))
  try {
    requireFit(store, run, allowance)
  } catch (cause) {
    return (cause as Refusal).message
  }
  const references = [...request.referenceMediaIds, ...(request.referenceVideoMediaIds ?? [])]
  if (!allowance.allowedModels.includes(request.model))
    return `The allowance does not cover ${request.model}.`
  if (references.some(id => !allowance.referenceMediaIds.includes(id)))
    return 'The allowance covers the references of the brief alone.'
  const used = usedOf(store, run.id, action.id)
  if (used.videos >= allowance.maxAttempts) return 'The allowed number of videos is used up.'
  return used.cents + quote.estimatedCostCents > allowance.maxCostCents
    ? 'This would cost more than the allowance has left.'
    : null
}

/** Lets a take that its run's allowance covers go out, and counts it there. */
export const approveWithin = (services: Services, ownerId: string, run: CreativeRunRow, take: ActionRow) =>
  services.store.write(() => {
    const { id, action_hash: expectedActionHash } = take
    decide(services, ownerId, { actionId: id, decision: 'approve', expectedActionHash })
    services.store.insert('allowed_takes', { take_id: id, allowance_id: run.authorization_action_id! })
  })
