// The design turns under way, whoever asked for them: the open project shows each, and its Stop ends it.
import type { StudioHandlers } from '@quorvane/studio'
import type { GenerationResult, StudioStreamEvent } from '@shared/studio/generation.ts'

type Tell = (event: StudioStreamEvent) => void
type TurnRequest = Parameters<StudioHandlers['generate']>[0]

export type OpenTurns = ReturnType<typeof createOpenTurns>

export function createOpenTurns() {
  const turns = new Map<string, { handlers: StudioHandlers; projectId: string; status?: StudioStreamEvent }>()
  return {
    async run(handlers: StudioHandlers, request: TurnRequest, tell: Tell): Promise<GenerationResult> {
      const { requestId, projectId } = request
      turns.set(requestId, { handlers, projectId })
      try {
        return await handlers.generate(request, event => {
          turns.set(requestId, {
            handlers,
            projectId,
            ...(event.type === 'workspace-status' && { status: event }),
          })
          tell(event)
        })
      } finally {
        turns.delete(requestId)
      }
    },
    /** A window that comes to a turn at work sees it at once, however long the author thinks in silence. */
    tellAgain(projectId: string, tell: Tell) {
      for (const turn of turns.values()) if (turn.projectId === projectId && turn.status) tell(turn.status)
    },
    /** False when no such turn runs. */
    cancel: (requestId: string) => turns.get(requestId)?.handlers.cancelGeneration(requestId) ?? false,
  }
}
