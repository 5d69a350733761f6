import { studioFailureMessage } from '@shared/studio/failure-message.ts'
import { type GenerationResult, isDesignRequest } from '@shared/studio/generation.ts'
import type { ConversationReceipt, ReviewStatus } from '@shared/studio/project.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import type { WorkspaceLoopResult } from '../loop/records.ts'
import { openNext } from '../projects/open-next.ts'
import { storeAnswer } from './conversation.ts'
import { earlierFaultsNote } from './earlier-faults.ts'
import type { Tell, Turn, TurnDeps } from './turn.ts'
import { receiptFacts } from './turn-seed.ts'

/** Stores the designer's answer, and tells the window how the turn ended. */
export function settleTurn(
  deps: TurnDeps,
  turn: Turn,
  result: WorkspaceLoopResult,
  isCompacted: boolean,
  tell: Tell,
): GenerationResult {
  const { say, set } = turn
  const store = deps.workspace.workspaceStore
  const compacted = isCompacted && { contextCompacted: true as const }

  switch (result.kind) {
    case 'questions': {
      const content = result.message || 'A few questions before I build.'
      storeAnswer(store, set.id, { content, questions: result.questions, ...compacted })
      say({ type: 'workspace-questions' })
      return { ok: true, questions: true }
    }
    case 'answer': {
      const receipt = receiptOf(turn, result, set.reviewStatus, [], set.screens)
      storeAnswer(store, set.id, { content: result.message, receipt, ...compacted })
      say({ type: 'workspace-done', reviewStatus: set.reviewStatus })
      return { ok: true }
    }
    case 'failed': {
      const { stage, message, reviewStatus, screens } = result
      storeAnswer(store, set.id, {
        content: studioFailureMessage(stage, true),
        failure: { stage, message },
        receipt: receiptOf(turn, result, reviewStatus, [], screens),
        ...compacted,
      })
      say({ type: 'workspace-error', stage, message })
      return { ok: false, error: stage, message }
    }
    case 'checkpoint': {
      const { checkpoint, pictures, previewed } = result
      const { reviewStatus, setManifest } = checkpoint
      deps.keepEvidence(set.id, { checkpoint: checkpoint.n, ...pictures })
      const { changedPaths } = receiptFacts(checkpoint.receipt)
      const earlierFaults = earlierFaultsNote(previewed, store.readConversation(set.id))
      storeAnswer(store, set.id, {
        content: result.message || 'Design saved.',
        receipt: receiptOf(turn, result, reviewStatus, changedPaths, setManifest.screens),
        ...(earlierFaults && { earlierFaults }),
        ...compacted,
      })
      deps.readProductTheme(set.id, tell)
      const pageId = newPageScreen(set.screens, setManifest.screens)
      // Whoever went elsewhere meanwhile comes back to what was drawn for them.
      if (pageId && !isDesignRequest(turn.request.requestId)) openNext(deps.workspace, set.id, pageId)
      say({ type: 'workspace-done', reviewStatus })
      return { ok: true, ...(pageId && { pageId }) }
    }
  }
}

function receiptOf(
  { context, startedAt }: Turn,
  { costCents, timing }: WorkspaceLoopResult,
  reviewStatus: ReviewStatus,
  changedFiles: string[],
  screens: readonly WorkspaceScreen[],
): ConversationReceipt {
  const latencyMs = Math.max(0, Date.now() - startedAt)
  return {
    reviewStatus,
    changedFiles,
    pageIds: screens.map(({ id }) => id),
    costCents,
    latencyMs,
    themeRevision: context.themeRevision,
    ...(timing && { timing: { ...timing, hostMs: Math.max(0, latencyMs - timing.authorMs) } }),
  }
}

/** The first screen of a page that the project didn't have. */
function newPageScreen(before: readonly WorkspaceScreen[], now: readonly WorkspaceScreen[]) {
  const known = new Set(before.map(screen => screen.page?.id))
  return now.find(({ page }) => page && !known.has(page.id))?.id
}
