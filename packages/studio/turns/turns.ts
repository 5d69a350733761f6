// The turns under way: each can be cancelled by its request, and a project has one at a time.
import { setMaxListeners } from 'node:events'
import { CUT_OFF, type GenerationResult, isDesignRequest } from '@shared/studio/generation.ts'
import { isProjectBusy, whenProjectIsFree } from '../workspace/locks/project-slot.ts'
import { runGeneration } from './turn/generation-turn.ts'
import type { Tell, TurnDeps } from './turn/turn.ts'
import type { TurnRequest } from './turn/turn-request.ts'
import { TurnRefused } from './turn/turn-request.ts'

const WAITING = 'Waiting for the design work already under way in this project'
const BY_USER = 'Generation cancelled by user.'

interface ActiveTurn {
  projectId: string
  cancel: AbortController
  /** It was cancelled only to let the founder speak. */
  goesOn: boolean
  settled: Promise<unknown> | null
}

const end = (turn: ActiveTurn, reason: string) => {
  turn.goesOn = false
  turn.cancel.abort(new Error(reason))
}

export function createTurns(deps: TurnDeps) {
  const active = new Map<string, ActiveTurn>()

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
    if (turn) end(turn, BY_USER)
    return turn !== undefined
  }

  /** What the founder says while an initiative's design is drawn comes first, and the design goes on after it. */
  function interruptDesign({ projectId, requestId }: TurnRequest): void {
    if (isDesignRequest(requestId)) return
    for (const [id, turn] of active) {
      if (!isDesignRequest(id) || turn.projectId !== projectId) continue
      end(turn, BY_USER)
      turn.goesOn = true
    }
  }

  async function take(turn: ActiveTurn, request: TurnRequest, tell: Tell): Promise<GenerationResult> {
    for (;;) {
      turn.goesOn = false
      turn.cancel = new AbortController()
      // Every render of a batch hears it.
      setMaxListeners(0, turn.cancel.signal)
      const result = await run(request, turn.cancel.signal, tell)
      if (result.ok || !turn.goesOn) return result
    }
  }

  return {
    /** Answers when the turn has settled; until then it tells how it goes. */
    async generate(request: TurnRequest, tell: Tell = () => {}): Promise<GenerationResult> {
      const { projectId, requestId } = request
      const turn: ActiveTurn = { projectId, cancel: new AbortController(), goesOn: false, settled: null }
      const result = take(turn, request, tell).finally(() => active.delete(requestId))
      turn.settled = result.catch(() => {})
      active.set(requestId, turn)
      interruptDesign(request)
      return result
    },

    /** False when no such turn runs. */
    cancelGeneration,

    isRunning: () => active.size > 0,

    async stop() {
      for (const turn of active.values()) end(turn, CUT_OFF)
      await Promise.all([...active.values()].map(turn => turn.settled))
    },
  }
}
