// What a turn is asked for, and every reason to refuse it before anything is stored.
import { ATTACHMENT_KINDS_SENTENCE } from '@shared/studio/attachment-kinds.ts'
import { STUDIO_DEFAULT_MODEL } from '@shared/studio/default-model.ts'
import {
  type GenerationRequest,
  type GenerationResult,
  isDesignRequest,
  type StudioAttachment,
} from '@shared/studio/generation.ts'
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { parseStudioSelections, type StudioSelection } from '@shared/studio/selection.ts'
import { z } from 'zod'
import {
  type AuthorDocument,
  currentStudioModel,
  isNativeStudioModel,
  prepareAttachments,
  resolveStudioEffort,
} from '../../author/index.ts'
import type { VisualReference } from '../../reference-context/visual-authority.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { livePages, liveScreens, shownScreen } from '../live/live-screens.ts'
import type { PickedElement } from './author-instruction.ts'
import { type SentFiles, sentWith, sentWithOpenWords } from './sent-before.ts'

const text = z.string()
const founderRequest = z.object({
  requestId: text.min(1),
  projectId: text,
  instruction: text.max(100_000),
  pageId: text.optional(),
  activeScreenId: text.optional(),
  model: text.optional(),
  reasoningEffort: text.optional(),
  attachments: z.array(z.object({ name: text, mediaType: text, dataUrl: text })).optional(),
  // Judged with the screens that they name.
  selections: z.custom<GenerationRequest['selections']>().optional(),
  again: text.optional(),
  steers: z.boolean().optional(),
  mode: z.literal('code-import').optional(),
  companyDesignContext: z
    .object({ workspaceSlug: text, markdown: text, documentId: text, revision: text })
    .optional(),
  companyContext: z.object({ workspaceSlug: text, markdown: text }).optional(),
})

/** The request of a window, without what only the main process may ask for. */
export function parseGenerationRequest(value: unknown): GenerationRequest {
  const { data } = founderRequest.safeParse(value)
  if (!data) throw new Error('Invalid Studio request.')
  return data as GenerationRequest
}

export interface CheckedRequest {
  instruction: string
  modelId: string
  reasoningEffort: string
  images: StudioAttachment[]
  documents: AuthorDocument[]
  /** Files of earlier messages, which stay with those. */
  earlier: SentFiles
  picked: PickedElement[]
  /** The open page of the canvas. */
  entry: WorkspacePageEntry | undefined
  /** The screen of it that the founder works in. */
  activeScreen: WorkspaceScreen | undefined
}

export class TurnRefused extends Error {
  constructor(
    readonly code: string,
    readonly sentence?: string,
  ) {
    super(sentence ?? code)
  }
  get result(): Extract<GenerationResult, { ok: false }> {
    return { ok: false, error: this.code, ...(this.sentence && { message: this.sentence }) }
  }
}

export async function checkRequest(
  store: WorkspaceStore,
  request: GenerationRequest,
): Promise<CheckedRequest> {
  const modelId = currentStudioModel(request.model ?? STUDIO_DEFAULT_MODEL)
  if (!isNativeStudioModel(modelId)) throw new TurnRefused('model_not_native')
  const reasoningEffort = effortOf(modelId, request.reasoningEffort)
  const { rejected, ...attached } = prepareAttachments(request.attachments ?? [])
  if (rejected.length)
    throw new TurnRefused(
      'attachment_unsupported',
      `Could not attach ${rejected.join(', ')}. Attach ${ATTACHMENT_KINDS_SENTENCE}.`,
    )
  const before = sentWith(store, request.projectId, request.again)
  const images = [...before.images, ...attached.images]
  const documents = [...before.documents, ...attached.documents]
  const earlier = isDesignRequest(request.requestId)
    ? { images: [], documents: [] }
    : sentWithOpenWords(store, request.projectId, { images, documents })
  const instruction =
    request.instruction.trim() ||
    (images.length ? 'Use the attached image references to improve this design.' : '')
  if (!instruction) throw new TurnRefused('instruction_required')
  const picked = pickedElements(store, request, before.selections)
  const entries = await livePages(store, request.projectId)
  const entry = entries.find(({ id }) => id === request.pageId)
  if (request.pageId !== undefined && !entry) throw new TurnRefused('page_not_found')
  const { activeScreenId } = request.again ? before : request
  const activeScreen = activeScreenId ? shownScreen(store, request.projectId, activeScreenId) : undefined
  return { instruction, modelId, reasoningEffort, images, documents, earlier, picked, entry, activeScreen }
}

function effortOf(modelId: string, wanted: string | undefined): string {
  try {
    return resolveStudioEffort(modelId, wanted)
  } catch {
    throw new TurnRefused('invalid_reasoning_effort')
  }
}

/** Of those of an earlier try, a screen may be gone since. */
function pickedElements(
  store: WorkspaceStore,
  { projectId, selections }: GenerationRequest,
  before: readonly StudioSelection[],
): PickedElement[] {
  try {
    const parsed = parseStudioSelections(selections)
    if (!parsed.length && !before.length) return []
    const screens = liveScreens(store, projectId)
    const pick = (selection: StudioSelection): PickedElement[] => {
      const screen = screens.find(({ id }) => id === selection.screenId)
      return screen ? [{ selection, screen }] : []
    }
    const picked = parsed.flatMap(pick)
    if (picked.length < parsed.length) throw new Error('Its screen is gone.')
    return [...before.flatMap(pick), ...picked]
  } catch {
    throw new TurnRefused('invalid_selection', 'That selection is no longer on the canvas. Select it again.')
  }
}

/** What a design job adds to a turn; only the main process may ask for it. */
export interface TurnRequest extends GenerationRequest {
  /** Nobody attends: the author asks nothing, judges its own design and may repair it once. */
  initiativeVisualRefinement?: boolean
  /** What the author is told besides, and the conversation never shows. */
  hostNote?: string
  /** The frozen packet of the initiative that the design is for. */
  initiativeContext?: unknown
  visualReferences?: readonly VisualReference[]
}
