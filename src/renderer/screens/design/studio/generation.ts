import {
  type GenerationRequest,
  type GenerationResult,
  isDesignRequest,
  type WorkspaceStreamEvent,
} from '@shared/studio/generation.ts'
import { useCallback, useEffect, useEffectEvent, useReducer, useRef } from 'react'
import { bridge, safeMessage } from './bridge.ts'
import {
  endsTurn,
  generationFailureEvent,
  isWorkspaceStreamEvent,
  reduceProjects,
  stateOf,
} from './generation.model.ts'

interface Run {
  requestId: string
  projectId: string
  settled: Promise<unknown>
}

/** Every turn of this window, filed under its own project; started here or not. */
export function useGeneration(onCommitted: () => void, projectId: string | null) {
  const [states, file] = useReducer(reduceProjects, {})
  const inFlight = useRef<Run | null>(null)
  const state = stateOf(states, projectId)

  const committed = useEffectEvent(onCommitted)
  useEffect(
    () =>
      bridge().onStream(event => {
        if (!isWorkspaceStreamEvent(event)) return
        file(event)
        if (event.type === 'workspace-done') committed()
      }),
    [],
  )

  const run = useCallback(
    async (
      request: Omit<GenerationRequest, 'requestId'>,
      onAccepted: () => void = () => {},
    ): Promise<GenerationResult> => {
      if (inFlight.current) return { ok: false, error: 'generation_already_running' }
      const requestId = crypto.randomUUID()
      const { projectId } = request
      file({ type: 'generation-start', requestId, projectId })
      let told = false
      const accept = () => {
        if (!told) onAccepted()
        told = true
      }
      const studio = bridge()
      const stopListening = hear(requestId, event => event.type === 'workspace-accepted' && accept())
      try {
        const answer = studio.generate({ ...request, requestId })
        inFlight.current = { requestId, projectId, settled: answer }
        const result = await answer
        if (result.ok) accept()
        else file(generationFailureEvent(requestId, projectId, result))
        return result
      } catch (error) {
        const result = { ok: false, error: 'generation_failed', message: safeMessage(error) } as const
        file(generationFailureEvent(requestId, projectId, result))
        return result
      } finally {
        stopListening()
        inFlight.current = null
      }
    },
    [],
  )

  /** The turn that this screen started; it can start no other before that has settled. */
  const running = useCallback(() => inFlight.current, [])

  const { requestId } = state
  const busy = state.workspacePhase !== null

  /** Stops the project's turn, also one that this screen only follows, and resolves once the project is free. */
  const cancel = useCallback(async () => {
    const own = inFlight.current
    if (own && (projectId === null || own.projectId === projectId)) {
      await bridge().cancelGeneration(own.requestId)
      await own.settled.catch(() => {})
    } else if (projectId && requestId && busy) {
      if (await cancelFollowed(requestId)) return
      // It ended unheard.
      const message = 'This turn had already ended.'
      file(generationFailureEvent(requestId, projectId, { error: 'cancelled', message }))
    }
  }, [projectId, requestId, busy])

  /**
   * Before the founder's next turn; answers whether one of theirs ended for it. A design that an initiative asked for waits
   * for that by itself, and goes on.
   */
  const makeRoom = useCallback(async () => {
    if (!inFlight.current && requestId && isDesignRequest(requestId)) return false
    await cancel()
    return busy
  }, [cancel, requestId, busy])

  return { ...state, busy, run, cancel, makeRoom, running }
}

export type Generation = ReturnType<typeof useGeneration>

const hear = (requestId: string, listener: (event: WorkspaceStreamEvent) => void) =>
  bridge().onStream(event => {
    if (isWorkspaceStreamEvent(event) && event.requestId === requestId) listener(event)
  })

/** Resolves with the turn's last event; false when no such turn runs. */
async function cancelFollowed(requestId: string) {
  let stopListening = () => {}
  const ended = new Promise<void>(resolve => {
    stopListening = hear(requestId, event => endsTurn(event) && resolve())
  })
  try {
    const isRunning = await bridge().cancelGeneration(requestId)
    if (isRunning) await ended
    return isRunning
  } finally {
    stopListening()
  }
}
