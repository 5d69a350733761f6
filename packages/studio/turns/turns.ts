// The turns under way: each can be cancelled by its request, and a project has one at a time.
import { setMaxListeners } from 'node:events'
import type { GenerationResult } from '@shared/studio/generation.ts'
import { isProjectBusy, whenProjectIsFree } from './project-slot.ts'
import { runGeneration } from './turn/generation-turn.ts'
import type { Tell, TurnDeps } from './turn/turn.ts'
import type { TurnRequest } from './turn/turn-request.ts'
import { TurnRefused } from './turn/turn-request.ts'

const WAITING = 'Waiting for the design work already under way in this project'
const BY_USER = 'Generation cancelled by user.'
export const CLOSED = 'Quorvane was closed or this device went to sleep during this design. Ask for it again.'

export function createTurns(deps: TurnDeps) {
  const active = new Map<string, { cancel: AbortController; settled: Promise<unknown> }>()

  async function run(request: TurnRequest, signal: AbortSignal, tell: Tell): Promise<GenerationResult> {
    const { requestId, projectId } = request
    const tree = deps.workspace.workspaceStore.workspacePath(projectId)
    const waits = isProjectBusy(tree)
    if (waits) tell({ requestId, projectId, type: 'workspace-status', phase: 'planning', note: WAITING })
    let isStarted = false
    const start = () => {
      isStarted = true
      return runGeneration(deps, request, signal, tell)
    }
    /** Whoever heard that the turn waits must hear that it doesn't any more. */
    const refuse = (result: Extract<GenerationResult, { ok: false }>) => {
      const { error: stage, message = '' } = result
      if (waits) tell({ requestId, projectId, type: 'workspace-error', stage, message })
      return result
    }
    try {
      return await whenProjectIsFree(tree, start, signal)
    } catch (error) {
      if (error instanceof TurnRefused) return refuse(error.result)
      // Cancelled while it waited for the turn before it: nothing was stored, and nothing is marked.
      if (!isStarted && signal.aborted)
        return refuse({ ok: false, error: 'cancelled', message: signal.reason.message })
      throw error
    }
  }

  function cancelGeneration(requestId: string): boolean {
    const turn = active.get(requestId)
    turn?.cancel.abort(new Error(BY_USER))
    return turn !== undefined
  }

  return {
    /** Answers when the turn has settled; until then it tells how it goes. */
    async generate(request: TurnRequest, tell: Tell = () => {}): Promise<GenerationResult> {
      const { requestId } = request
      const cancel = new AbortController()
      // Every render of a batch hears it.
      setMaxListeners(0, cancel.signal)
      const turn = run(request, cancel.signal, tell).finally(() => active.delete(requestId))
      active.set(requestId, { cancel, settled: turn.catch(() => {}) })
      return turn
    },

    /** False when no such turn runs. */
    cancelGeneration,

    isRunning: () => active.size > 0,

    async stop() {
      for (const { cancel } of active.values()) cancel.abort(new Error(CLOSED))
      await Promise.all([...active.values()].map(turn => turn.settled))
    },
  }
}
