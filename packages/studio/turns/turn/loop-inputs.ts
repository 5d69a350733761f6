import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Medium } from '@shared/studio/media.ts'
import { checkpointDocumentsForScreens } from '../../page-document/checkpoint-documents.ts'
import { readNativeSourceContext } from '../../reference-context/source-context.ts'
import { refreshCanvasRegistries } from '../../workspace/canvases/registry.ts'
import { commitWorkspace, holdsWork, workspaceChangesSinceHead } from '../../workspace/checkpoints/commit.ts'
import { discoverImportedScreens, discoverWorkspaceScreens } from '../../workspace/screens/discover.ts'
import { renderImportedReferences } from '../imports/imported-references.ts'
import { canvasProbe } from '../imports/probe-canvas-page.ts'
import type { WorkspaceLoopDeps, WorkspaceLoopInput } from '../loop/records.ts'
import { authorInstruction } from './author-instruction.ts'
import { authorImages } from './conversation.ts'
import { previewScreens } from './previews.ts'
import type { Turn, TurnDeps } from './turn.ts'

const ownDesignNotes = (workspaceRoot: string): string | null => {
  const file = join(workspaceRoot, 'DESIGN.md')
  return existsSync(file) ? readFileSync(file, 'utf8') : null
}

export async function loopInputFor(
  { workspace }: TurnDeps,
  turn: Turn,
  medium: Medium,
): Promise<WorkspaceLoopInput> {
  const { checked, context, request, set, signal, turnSeed, workspaceRoot } = turn
  const { documents, earlier, entry, instruction } = checked
  const references =
    set.origin === 'import'
      ? await renderImportedReferences(
          {
            workspaceRoot,
            screens: set.screens,
            instruction,
            targetWidth: entry?.width ?? medium.width,
            signal,
          },
          workspace.host.execute,
        )
      : []
  const isAttended = !request.initiativeVisualRefinement
  return {
    instruction,
    author: {
      setId: set.id,
      workspaceRoot,
      instruction: authorInstruction({
        ...checked,
        hostNote: request.hostNote,
        medium,
        acceptedScreens: set.screens,
        hasImportedReferences: references.length > 0,
      }),
      modelId: checked.modelId,
      reasoningEffort: checked.reasoningEffort,
      history: turn.history,
      contextPacket: context.markdown,
      tokenContextPacket: context.tokens,
      artifactDesignMd: context.importedBrief ?? ownDesignNotes(workspaceRoot),
      attachments: [...authorImages(checked), ...references],
      documents: [...documents, ...earlier.documents],
      signal,
      ...(turnSeed && { turnSeed }),
      ...(request.mode === 'code-import' && { codeImport: true }),
      ...(isAttended && { attended: true, allowQuestions: true }),
    },
    contextReceiptJson: context.receiptJson,
    ...(!isAttended && { repairBudget: { mechanical: 1, visual: 1 } }),
  }
}

export function loopDepsFor(deps: TurnDeps, turn: Turn, medium: Medium): WorkspaceLoopDeps {
  const { checked, context, onEvent, set, signal, workspaceRoot } = turn
  const { host, workspaceStore: store } = deps.workspace
  const isImport = set.origin === 'import'
  // The pages of an import keep their own looks, and so do the screens that are made to match them.
  const theme = isImport ? null : context.theme
  const { accepted } = context

  return {
    creator: input => deps.runAuthor(input, { medium, theme, accepted, onEvent }),
    discoverScreens: () =>
      isImport
        ? discoverImportedScreens(workspaceRoot, set.screens, medium)
        : discoverWorkspaceScreens(workspaceRoot, medium, set.screens),
    async previewScreens(screens, colorMode) {
      if (isImport) await refreshCanvasRegistries(workspaceRoot, screens, canvasProbe(host.execute), [])
      return previewScreens(
        {
          workspaceRoot,
          screens,
          theme,
          signal,
          ...(colorMode && { colorMode }),
          ...(accepted && { accepted }),
          isImport,
        },
        host.execute,
      )
    },
    beginDraft: () => void store.beginDraft(set.id, checked.instruction),
    markDraftRecoverable: stage => void store.markDraftRecoverable(set.id, stage),
    // One that holds no work any more has nothing to be finished.
    restoreDraft: () =>
      void store.restoreDraft(set.id, holdsWork(workspaceChangesSinceHead(store, set.id)) ? set.draft : null),
    changedSinceHead: () => workspaceChangesSinceHead(store, set.id),
    async checkpoint(input) {
      const note =
        input.reviewStatus === 'passed'
          ? 'Saving reviewed design checkpoint'
          : 'Saving visual review candidate'
      turn.say({ type: 'workspace-status', phase: 'checkpointing', note })
      const { failures, ...documents } = await checkpointDocumentsForScreens({
        workspaceRoot,
        projectId: set.id,
        screens: input.screens,
      })
      signal.throwIfAborted()
      // Edited since it was previewed.
      for (const failure of failures?.values() ?? []) throw failure
      // Refuses a frozen file that the author changed.
      readNativeSourceContext(store, set.id)
      return commitWorkspace(store, set.id, {
        instruction: checked.instruction,
        ...input,
        ...documents,
      })
    },
    onStatus: note => onEvent({ type: 'status', note }),
    onWarning: message => onEvent({ type: 'warning', message }),
  }
}
