import { allowRunAction, generateMediaAction, type PayloadOf } from '@quorvane/operating-contracts'
import { generationsOf, isUnderWay } from '../creative/generation.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { knows } from '../host-tools/known-version.ts'
import { lacksNewWords } from '../programs/slot.ts'
import { postsOfFilm } from '../social/film-posts.ts'
import type { Store } from '../store/store.ts'
import { lastReply } from '../turns/last-reply.ts'
import { openRun } from '../turns/speak.ts'
import { hasExpired } from './allowance.ts'
import { candidatesOf, hasFootage } from './candidates.ts'
import { costsOf } from './costs.ts'
import type { CreativeCandidate, CreativeRender, CreativeRun, CreativeRunSummary } from './records.ts'
import { rendersOf } from './renders.ts'
import { openReview, reviewsOf, type SavedReview } from './reviews.ts'
import { briefOf, briefVersion, type CreativeRunRow } from './run.ts'
import { runState } from './run-state.ts'

export function runRecord(store: Store, row: CreativeRunRow): CreativeRun {
  const { id } = row
  const actions = store.all<ActionRow>('SELECT * FROM actions WHERE mission_id = ? ORDER BY rowid', id)
  const pending = <Type extends 'generate_media' | 'allow_creative_run'>(type: Type) =>
    actions
      .filter(action => action.type === type && action.status === 'Pending')
      .map(action => ({
        id: action.id,
        hash: action.action_hash,
        payload: JSON.parse(action.payload) as PayloadOf<Type>,
      }))
  const pendingActions = pending(generateMediaAction.type)
  const pendingAllowances = pending(allowRunAction.type)
  const candidates = candidatesOf(store, id)
  const renders = rendersOf(store, id)
  const reviews = reviewsOf(store, id)
  const generations = generationsOf(store, row.workspace_id, { runId: id })
  const lastRun = store.get<{ status: string; error: string | null }>(
    'SELECT status, error FROM runs WHERE conversation_id = ? ORDER BY rowid DESC LIMIT 1',
    id,
  )
  const allowing = actions.find(action => action.id === row.authorization_action_id)
  const authorization = allowing ? authorizationOf(store, allowing) : null
  const turn = openRun(store, id)
  const isCurrent = (versionId: string) => candidates.some(candidate => candidate.versionId === versionId)
  const isEdited = candidates.some(candidate => waitsForCut(store, id, candidate, renders))
  const state = runState({
    isPaused: row.paused === 1,
    isAtWork: turn !== undefined,
    hasFootage: candidates.some(hasFootage),
    waitsForYes: pendingActions.length + pendingAllowances.length > 0,
    isGenerating: generations.some(isUnderWay),
    isRendering: renders.some(({ status }) => status === 'queued' || status === 'running'),
    hasFinalCut:
      renders.some(
        render => render.status === 'ready' && render.reviewId && isCurrent(render.projectVersionId),
      ) &&
      !isEdited &&
      // Its agent broke off over them, and only a film that needs the founder can be resumed.
      !(lastRun?.status === 'Failed' && lacksNewWords(store, id) && !isPosted(store, row, renders)),
  })
  // The founder changed it last: what they were to watch went with that, and nothing is left to confirm.
  const isByHand =
    state === 'needs_attention' && candidates.some(candidate => !knows(store, { id }, candidate, undefined))
  return {
    id,
    revision: row.revision,
    state,
    nextAction:
      (turn && (turn.status === 'AwaitingInput' ? ASKS : 'Its agent is at work.')) ||
      (state === 'generating' && generations.find(take => isUnderWay(take) && take.error)?.error) ||
      nextAction(state, openReview(reviews, candidates), renders, isEdited, isByHand),
    brief: briefOf(row),
    briefVersionId: briefVersion(row),
    candidates,
    attempts: generations
      .filter(({ state }) => !['Pending', 'Rejected', 'Superseded'].includes(state))
      .flatMap(({ request }) => (request.studioProjectId ? [{ projectId: request.studioProjectId }] : [])),
    findings: reviews,
    renders,
    selectedRenderId: row.selected_render_id,
    costs: costsOf(store, id),
    lastError: lastRun?.status === 'Failed' ? lastRun.error : (renders.at(-1)?.error ?? null),
    pendingActions: pendingActions.map(({ payload: { request, quote }, ...action }) => ({
      ...action,
      request,
      quote,
    })),
    pendingAllowances: pendingAllowances.map(({ payload: { allowance }, ...action }) => ({
      ...action,
      allowance,
    })),
    authorization,
    authorizationActionId: authorization?.status === 'Executed' ? authorization.id : null,
    programId: row.program_id,
    missionId: row.mission_id,
    postText: renders.find(({ id }) => id === row.selected_render_id)?.postText ?? null,
    lastReply: lastReply(store, id) ?? null,
    unconfirmed: generations.flatMap(({ unconfirmedExecutionId: executionId, request, error }) =>
      executionId ? [{ executionId, title: request.title, error }] : [],
    ),
  }
}

const isPosted = (store: Store, { workspace_id }: CreativeRunRow, renders: CreativeRender[]) =>
  postsOfFilm(store, workspace_id, renders.find(({ mediaId }) => mediaId)?.mediaId).length > 0

/** Its turn goes on with the answer, and with nothing else. */
export const ASKS = 'Its agent has a question for you. Answer it under Decisions.'

/** The founder changed it after it was rendered: another version that is finished doesn't make this one finished. */
function waitsForCut(store: Store, runId: string, candidate: CreativeCandidate, renders: CreativeRender[]) {
  const films = renders.filter(({ projectId, status }) => projectId === candidate.id && status === 'ready')
  return (
    films.length > 0 &&
    films.every(({ projectVersionId }) => projectVersionId !== candidate.versionId) &&
    !knows(store, { id: runId }, candidate, undefined)
  )
}

/** One whose time has run out has ended like one that was revoked. */
function authorizationOf(store: Store, { id, status, payload }: ActionRow): CreativeRun['authorization'] {
  const { allowance } = JSON.parse(payload) as PayloadOf<typeof allowRunAction.type>
  return { id, status: hasExpired(store, allowance) ? 'Superseded' : status, allowance }
}

function nextAction(
  state: CreativeRun['state'],
  open: SavedReview | undefined,
  renders: CreativeRender[],
  isEdited: boolean,
  isByHand: boolean,
) {
  if (state === 'needs_attention' && open)
    return 'Check by watching and listening what the agent could not judge.'
  if (state === 'needs_attention' && isEdited)
    return 'It was changed since this cut was made. “Resume production” makes the new one.'
  if (isByHand) return 'It was last changed by hand. “Resume production” goes on from there.'
  return state === 'rendering' && !renders.some(({ status }) => status === 'running')
    ? 'The cut waits for the Quorvane app on your machine, which renders it.'
    : null
}

export function runSummary(store: Store, row: CreativeRunRow): CreativeRunSummary {
  const { id, state, selectedRenderId, programId, missionId, brief } = runRecord(store, row)
  return { id, state, selectedRenderId, programId, missionId, title: brief.title, updatedAt: row.updated_at }
}

/**
 * Productions that go on only with the founder, the last changed first. Nothing of it is decided, so it stands in no
 * queue; and the series of one whose film waits to be watched begins no other.
 */
export const restingRuns = (store: Store, workspaceId: string, most: number): CreativeRun[] =>
  store
    .all<CreativeRunRow>(
      'SELECT * FROM creative_runs WHERE workspace_id = ? AND paused = 0 ORDER BY updated_at DESC LIMIT ?',
      workspaceId,
      most,
    )
    .map(row => runRecord(store, row))
    .filter(({ state }) => state === 'needs_attention')
