// What the window knows of each design project's turn, worked out from the studio's stream alone.
import type {
  GenerationResult,
  WorkspaceLiveEvent,
  WorkspacePhase,
  WorkspaceStreamEvent,
} from '@shared/studio/generation.ts'
import type { ReviewStatus } from '@shared/studio/project.ts'
import { isRecord } from '@shared/studio/record.ts'

/**
 * requestId and reviewStatus outlive the turn they came from, so a screen can still show how it
 * ended. The id also decides which later events are let in.
 */
export interface StudioGenerationState {
  requestId: string | null
  /** A turn runs exactly while there is a phase. */
  workspacePhase: WorkspacePhase | null
  note: string | null
  reviewStatus: ReviewStatus | null
  error: string | null
}

export const INITIAL_GENERATION_STATE: StudioGenerationState = {
  requestId: null,
  workspacePhase: null,
  note: null,
  reviewStatus: null,
  error: null,
}

export type GenerationEvent =
  WorkspaceStreamEvent | { type: 'generation-start'; requestId: string; projectId: string }

export type ProjectStates = Readonly<Record<string, StudioGenerationState>>

/**
 * Moves one project's state on by one event, without side effects. An event that changes nothing
 * must return the same state object, since reduceProjects relies on that.
 */
export function reduceGeneration(
  state: StudioGenerationState,
  event: GenerationEvent,
): StudioGenerationState {
  const { requestId } = event
  if (event.type === 'generation-start')
    return {
      ...INITIAL_GENERATION_STATE,
      requestId,
      workspacePhase: 'planning',
      note: 'Starting workspace run',
    }
  // A state without a requestId takes on whichever turn speaks first, which is how a turn begun
  // elsewhere gets shown. After that, events of other requests are ignored until a new start.
  if (state.requestId !== null && state.requestId !== requestId) return state
  // Shared by the three endings. reviewStatus is carried over, so a turn that ends in questions or
  // an error keeps the verdict it already had.
  const ended = { ...state, requestId, workspacePhase: null, note: null, error: null }
  switch (event.type) {
    case 'workspace-accepted':
      return state
    case 'workspace-status':
      return { ...state, requestId, workspacePhase: event.phase, note: event.note, error: null }
    case 'workspace-done':
      return { ...ended, note: 'Accepted workspace published', reviewStatus: event.reviewStatus }
    case 'workspace-questions':
      return ended
    case 'workspace-error':
      return { ...ended, error: `${event.stage}: ${event.message}` }
    default:
      // Fails to compile when a new event type has no case above.
      return event satisfies never
  }
}

/**
 * Looks at own keys only, since a project id may match a name that objects inherit.
 */
export const stateOf = (states: ProjectStates, projectId: string | null | undefined) =>
  (projectId && Object.hasOwn(states, projectId) && states[projectId]) || INITIAL_GENERATION_STATE

/** A turn that has ended makes room for the next, also for one that an initiative asked for. */
const isNextTurn = ({ requestId, workspacePhase }: StudioGenerationState, event: GenerationEvent) =>
  workspacePhase === null && event.type === 'workspace-status' && event.requestId !== requestId

export function reduceProjects(states: ProjectStates, event: GenerationEvent): ProjectStates {
  const before = stateOf(states, event.projectId)
  // If r1 has failed and a status from r2 arrives, r2 is reduced from the initial state, so r1's
  // error and review are gone. Only a status opens a turn this way: a late ending from another
  // request changes nothing.
  const after = reduceGeneration(isNextTurn(before, event) ? INITIAL_GENERATION_STATE : before, event)
  // Returning the same map lets React skip a render for events that had no effect.
  return after === before ? states : { ...states, [event.projectId]: after }
}

/**
 * Turns a refused or failed answer into a stream event, so it takes the same path as failures the
 * studio reports itself. Without an error code the stage reads 'generation'.
 */
export const generationFailureEvent = (
  requestId: string,
  projectId: string,
  result: Partial<Extract<GenerationResult, { ok: false }>>,
): WorkspaceStreamEvent => ({
  type: 'workspace-error',
  requestId,
  projectId,
  stage: result.error ?? 'generation',
  message: result.message ?? 'The accepted canvas was left unchanged.',
})

const ENDINGS = ['workspace-done', 'workspace-questions', 'workspace-error']
/**
 * Callers drop events whose type isn't listed, so a new kind needs an entry here as well as a case
 * in reduceGeneration.
 */
const KINDS = ['workspace-accepted', 'workspace-status', ...ENDINGS]

export const isWorkspaceStreamEvent = (value: unknown): value is WorkspaceStreamEvent =>
  isRecord(value) &&
  typeof value.requestId === 'string' &&
  typeof value.projectId === 'string' &&
  KINDS.includes(value.type as string)

export const endsTurn = ({ type }: WorkspaceStreamEvent) => ENDINGS.includes(type)

export const isWorkspaceLiveEvent = (value: unknown): value is WorkspaceLiveEvent =>
  isRecord(value) &&
  value.type === 'workspace-live' &&
  typeof value.projectId === 'string' &&
  Array.isArray(value.paths) &&
  value.paths.every(path => typeof path === 'string')
