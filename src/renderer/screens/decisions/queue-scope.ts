import { payloadOf } from '@quorvane/operating-contracts'
import type { QueueDesign, QueueItem } from '../../data/decision-queue.model.ts'
import type { RunPrompt } from '../../data/run-prompt.model.ts'

/** Which part of the workspace's queue a place shows; all of it without one. */
export type QueueScope =
  /** A room that shows its prompts and designs itself asks for the actions alone. */
  { missionId: string; actionsOnly?: true } | { workItemId: string } | { actionType: string }

/** Stands inside something else, and takes no room while nothing waits. */
export const isNarrow = (scope?: QueueScope) => scope !== undefined && !('missionId' in scope)

export const inScope = (scope: QueueScope | undefined) => {
  const isMissions = (missionId: string | null | undefined) =>
    !scope || ('missionId' in scope && scope.missionId === missionId)
  return {
    action(item: QueueItem): boolean {
      if (scope && 'workItemId' in scope)
        return payloadOf(item.action, 'start_build')?.workItemId === scope.workItemId
      if (scope && 'actionType' in scope) return item.type === scope.actionType
      return isMissions(item.missionId)
    },
    prompt: (prompt: RunPrompt) => isMissions(prompt.missionId),
    design: (design: QueueDesign) => isMissions(design.missionId),
  }
}
