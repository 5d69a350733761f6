import { creativeBrief } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { createConversation } from '../conversations/open-conversation.ts'
import { isGeneratedFilm } from '../creative/generated-film.ts'
import { withdrawQueued } from '../decisions/execution.ts'
import { requireMedia } from '../media/attached.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { once } from '../store/once.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { endTurn } from '../turns/end-turn.ts'
import { openRun, speak } from '../turns/speak.ts'
import { candidatesOf } from './candidates.ts'
import type { CreativeRunSummary, OpenCreativeRun } from './records.ts'
import { rendersOf } from './renders.ts'
import { type CreativeRunRow, changeRun, findRun, runById } from './run.ts'
import { ASKS, runRecord, runSummary } from './run-record.ts'

export const listCreativeRuns = inWorkspace.query(({ ctx: { store, workspace } }): CreativeRunSummary[] =>
  store
    .all<CreativeRunRow>(
      'SELECT * FROM creative_runs WHERE workspace_id = ? ORDER BY updated_at DESC',
      workspace.id,
    )
    .map(row => runSummary(store, row)),
)

const oneRun = inWorkspace.input(z.object({ runId: idOf('creative_runs') }))

export const getCreativeRun = oneRun.query(({ ctx: { store, workspace }, input }): OpenCreativeRun | null => {
  const row = runById(store, input.runId)
  if (row?.workspace_id !== workspace.id) return null
  const run = runRecord(store, row)
  const film = run.renders.find(({ id }) => id === run.selectedRenderId)?.mediaId
  return { ...run, isGenerated: !!film && isGeneratedFilm(store, workspace.id, film) }
})

/** The run waits until it is resumed, so that a lost answer starts nothing. */
export const createCreativeRun = inWorkspace
  .input(z.object({ brief: creativeBrief, missionId: idOf('conversations').optional(), requestKey: madeId }))
  .mutation(({ ctx: { store, workspace }, input }): { runId: string } => {
    const { brief, missionId, requestKey: requestId } = input
    return store.write(touch =>
      once(store, workspace.id, 'createCreativeRun', { requestId, brief, missionId }, () => {
        if (missionId) findConversationIn(store, workspace, missionId)
        const runId = createRun(store, workspace.id, { brief, missionId })
        touch({ workspaceId: workspace.id, entity: 'mission', id: runId })
        return { runId }
      }),
    )
  })

export function createRun(
  store: Store,
  workspaceId: string,
  {
    brief,
    programId,
    missionId,
  }: { brief: z.output<typeof creativeBrief>; programId?: string; missionId?: string | null | undefined },
): string {
  requireMedia(store, workspaceId, brief.referenceMediaIds)
  const id = createConversation(store, {
    workspaceId,
    kind: 'production',
    title: brief.title,
    objective: brief.message,
  })
  const at = store.now().toISOString()
  store.insert('creative_runs', {
    id,
    workspace_id: workspaceId,
    revision: 0,
    paused: 1,
    brief: JSON.stringify(brief),
    program_id: programId,
    mission_id: missionId,
    created_at: at,
    updated_at: at,
  })
  return id
}

const seenRun = oneRun.input(z.object({ expectedRevision: seenRevision }))

export const resumeCreativeRun = seenRun.mutation(({ ctx: { store, workspace }, input }): void =>
  store.write(touch => {
    const run = findRun(store, workspace.id, input.runId)
    requireCurrent(run.revision, input.expectedRevision)
    const turn = openRun(store, run.id)
    if (turn?.status === 'AwaitingInput') throw new Refusal('CONFLICT', ASKS)
    // Its agent is at work: it goes on as the founder wants.
    if (!turn) resumeRun(store, touch, run)
  }),
)

export function resumeRun(store: Store, touch: Touch, run: CreativeRunRow) {
  changeRun(store, run.id, { paused: 0 })
  const content = run.revision === 0 ? 'Start with this brief.' : 'Go on from where the work stands now.'
  speak(store, touch, run.id, { userId: null, content }, 'production')
}

export const stopCreativeRun = seenRun.mutation(({ ctx: { store, workspace }, input }): void =>
  store.write(touch => {
    const run = findRun(store, workspace.id, input.runId)
    requireCurrent(run.revision, input.expectedRevision)
    pauseRun(store, touch, run)
  }),
)

/** What fal has taken on is paid for and goes on; nothing new begins. */
export function pauseRun(store: Store, touch: Touch, { id, workspace_id: workspaceId }: CreativeRunRow) {
  changeRun(store, id, { paused: 1 })
  withdrawQueued(store, touch, 'mission_id = ?', id)
  const turn = openRun(store, id)
  if (turn) endTurn(store, touch, turn.id, { status: 'Stopped', by: 'founder' })
  touch({ workspaceId, entity: 'mission', id })
}

export const selectCreativeRender = seenRun
  .input(z.object({ renderId: idOf('creative_renders') }))
  .mutation(({ ctx: { store, workspace }, input }): void =>
    store.write(touch => {
      const run = findRun(store, workspace.id, input.runId)
      requireCurrent(run.revision, input.expectedRevision)
      const cut = rendersOf(store, run.id).find(({ id }) => id === input.renderId)
      if (!cut) throw notFound('cut')
      const isCurrent = candidatesOf(store, run.id).some(
        ({ versionId }) => versionId === cut.projectVersionId,
      )
      if (cut.status !== 'ready' || !cut.reviewId || !isCurrent)
        throw new Refusal('CONFLICT', 'Only a finished and accepted cut of the latest version can be chosen.')
      changeRun(store, run.id, { selected_render_id: cut.id })
      touch({ workspaceId: workspace.id, entity: 'mission', id: run.id })
    }),
  )
