// One instruction becomes a checkpoint, the author's questions, or work that is kept as a draft, in a bounded number
// of author turns.
import type { ReviewStatus } from '@shared/studio/project.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import {
  type AuthorTiming,
  addTurnTiming,
  type CreatorInput,
  type CreatorResult,
} from '../../author/index.ts'
import { redactedFailure } from '../../redaction/redact.ts'
import { holdsWork } from '../../workspace/checkpoints/commit.ts'
import { darkModeCheckFor } from '../../workspace/screens/color-modes.ts'
import { type PreviewedScreen, previewAll } from './diagnostics.ts'
import { picturesOf } from './pictures.ts'
import type { LoopStage, WorkspaceLoopDeps, WorkspaceLoopInput, WorkspaceLoopResult } from './records.ts'
import { mechanicalRepairInstruction, visualRepairInstruction } from './repair-instructions.ts'
import { FOUNDER_REVIEWS, MOST_DIAGNOSTICS_TOLD, reviewNeedsChanges, reviewUnavailable } from './reviews.ts'
import { addUsage, NO_USAGE } from './usage.ts'

const DEFAULT_REPAIR_BUDGET = { mechanical: 1, visual: 0 }

class StageFailure extends Error {
  constructor(
    readonly stage: LoopStage,
    reason: unknown,
  ) {
    super(reason instanceof Error ? reason.message : String(reason))
  }
}

export async function runWorkspaceLoop(
  input: WorkspaceLoopInput,
  deps: WorkspaceLoopDeps,
): Promise<WorkspaceLoopResult> {
  const { author, repairBudget = DEFAULT_REPAIR_BUDGET } = input
  const { attended, codeImport, signal, workspaceRoot } = author
  const repairs = { mechanical: 0, visual: 0 }
  const changedPaths = new Set<string>()
  let isDraftOpen = false
  let message = ''
  let usage = NO_USAGE
  let review = reviewUnavailable('not_started')
  let timing: AuthorTiming | undefined
  let screens: WorkspaceScreen[] = []
  const totals = () => ({ ...usage, review, ...(timing && { timing }) })

  /** Whatever goes wrong in a turn that was cancelled is the cancellation. */
  async function at<T>(stage: LoopStage, work: () => T | Promise<T>): Promise<T> {
    try {
      signal?.throwIfAborted()
      return await work()
    } catch (error) {
      throw signal?.aborted ? new StageFailure('cancelled', signal.reason) : new StageFailure(stage, error)
    }
  }

  async function askAuthor(turn: CreatorInput): Promise<CreatorResult> {
    const result = await deps.creator(turn)
    usage = addUsage(usage, result)
    timing = timing ? addTurnTiming(timing, result.timing) : result.timing
    message ||= result.message.trim()
    for (const path of result.changedPaths) changedPaths.add(path)
    return result
  }

  const repair = (stage: LoopStage, instruction: string) => {
    const { allowQuestions: _, ...turn } = author
    return at(stage, () => askAuthor({ ...turn, instruction }))
  }
  const sourcePaths = () => screens.map(screen => screen.sourcePath).sort()

  /** Previews every screen, and has the author mend what is broken as often as the budget allows. */
  async function runnablePreview(latest: CreatorResult) {
    for (let result = latest; ; ) {
      deps.onStatus('Previewing workspace')
      const previews = await at('preview', async () => {
        const found = await previewAll(
          { workspaceRoot, isFaithful: codeImport === true },
          deps.discoverScreens,
          deps.previewScreens,
        )
        signal?.throwIfAborted()
        return found
      })
      const { diagnostics, previewed } = previews
      screens = previews.screens
      if (!diagnostics.length) return { previewed, result }
      if (repairs.mechanical >= repairBudget.mechanical) {
        review = reviewNeedsChanges(
          'Workspace remains mechanically broken after bounded repair.',
          diagnostics,
        )
        throw new StageFailure(
          'mechanical_validation',
          diagnostics.slice(0, MOST_DIAGNOSTICS_TOLD).join('\n'),
        )
      }
      repairs.mechanical++
      deps.onStatus('Repairing runtime failures')
      result = await repair('mechanical_repair', mechanicalRepairInstruction(diagnostics, sourcePaths()))
    }
  }

  async function publish(
    previewed: PreviewedScreen[],
    reviewStatus: ReviewStatus,
    reason: 'completed' | 'review_unavailable' | 'repair_limit',
  ): Promise<WorkspaceLoopResult> {
    const dark = await at('checkpoint', () => darkPreviews(previewed))
    const checkpoint = await at('checkpoint', () => {
      const receipt = JSON.stringify({
        schemaVersion: 1,
        contextReceipt: input.contextReceiptJson,
        changedPaths: recordedChanges(),
        review,
        authorMessage: message,
        costCents: usage.costCents,
        reason,
      })
      return deps.checkpoint({ receipt, reviewStatus, screens })
    })
    const pictures = picturesOf(previewed, dark)
    const words = message || review.summary
    return { kind: 'checkpoint', message: words, checkpoint, pictures, previewed, ...totals() }
  }

  function publishForFounder(previewed: PreviewedScreen[]) {
    review = FOUNDER_REVIEWS
    return publish(previewed, 'unreviewed', 'completed')
  }

  /** Pictures for hand-offs, which need every screen's in the light first. Without them a design is still worth saving. */
  async function darkPreviews(light: PreviewedScreen[]): Promise<PreviewedScreen[]> {
    if (!light.every(({ preview }) => preview.screenshot)) return []
    if (!screens.some(screen => darkModeCheckFor(screens, screen.sourcePath))) return []
    try {
      return await deps.previewScreens(screens, 'dark')
    } catch (error) {
      signal?.throwIfAborted()
      deps.onWarning(`Dark captures unavailable: ${redactedFailure(error, { workspaceRoot })}`)
      return []
    }
  }

  function recordedChanges(): string[] {
    try {
      return deps.changedSinceHead()
    } catch {
      return [...changedPaths].sort()
    }
  }

  /** Nobody asked for a repair. What an earlier turn left unfinished is published, if it has come right by itself. */
  async function wordsOf(answer: CreatorResult): Promise<WorkspaceLoopResult> {
    if (holdsWork(recordedChanges())) {
      repairs.mechanical = repairBudget.mechanical
      try {
        const { previewed } = await runnablePreview(answer)
        return await publishForFounder(previewed)
      } catch (error) {
        if (signal?.aborted) throw error
      }
    }
    await at('restore_draft', deps.restoreDraft)
    return { kind: 'answer', message, ...totals() }
  }

  async function run(): Promise<WorkspaceLoopResult> {
    await at('begin_draft', deps.beginDraft)
    isDraftOpen = true
    deps.onStatus('Creating workspace')
    const first = await at('creator', () => askAuthor(author))
    if (first.questions) {
      if (!author.allowQuestions)
        throw new StageFailure('creator', 'The author asked questions in a turn that nobody attends.')
      await at('restore_draft', deps.restoreDraft)
      review = reviewUnavailable('questions')
      return { kind: 'questions', message, questions: first.questions, ...totals() }
    }
    if (attended && !first.changedPaths.length) return wordsOf(first)
    let { previewed, result } = await runnablePreview(first)
    if (attended) return publishForFounder(previewed)
    for (;;) {
      deps.onStatus('Reviewing visual quality')
      review = result.nativeReview ?? reviewUnavailable('native_author_self_review')
      if (review.status === 'review_unavailable')
        return publish(previewed, 'review_unavailable', 'review_unavailable')
      if (review.status === 'pass') return publish(previewed, 'passed', 'completed')
      if (repairs.visual >= repairBudget.visual) return publish(previewed, 'needs_review', 'repair_limit')
      repairs.visual++
      deps.onStatus('Repairing visual findings')
      const instruction = visualRepairInstruction(review, sourcePaths())
      ;({ previewed, result } = await runnablePreview(await repair('visual_repair', instruction)))
    }
  }

  try {
    return await run()
  } catch (error) {
    if (!(error instanceof StageFailure)) throw error
    const { stage } = error
    if (isDraftOpen) markRecoverable(deps, stage)
    if (stage === 'cancelled') review = reviewUnavailable('cancelled')
    const isUnseen = stage === 'begin_draft' || stage === 'creator' || stage === 'restore_draft'
    return {
      kind: 'failed',
      stage,
      message: redactedFailure(error, { workspaceRoot }),
      reviewStatus: isUnseen ? 'review_unavailable' : 'needs_review',
      screens,
      ...totals(),
    }
  }
}

/** The reason of the failure is worth more than one about its own record. */
function markRecoverable(deps: WorkspaceLoopDeps, stage: LoopStage): void {
  try {
    deps.markDraftRecoverable(stage)
  } catch {
    // The draft stays open, and the next start of the application recovers it.
  }
}
