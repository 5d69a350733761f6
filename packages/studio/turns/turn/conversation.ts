// What a turn reads of the conversation, and the messages that it adds.
import { randomUUID } from 'node:crypto'
import type { GenerationRequest } from '@shared/studio/generation.ts'
import type { ConversationMessage } from '@shared/studio/project.ts'
import { selectionChipLabel } from '@shared/studio/selection.ts'
import {
  type AuthorImage,
  CAME_EARLIER,
  type CreatorInput,
  studioQuestionFormText,
} from '../../author/index.ts'
import { saveConversationDocuments } from '../../workspace/store/conversation.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import type { CheckedRequest } from './turn-request.ts'

/** Whoever steers says only what is new; whoever stops a turn may not want it any more. */
const STEERED =
  'The founder interrupted this turn. What they had asked for until then still holds, unless their next words take it back: finish what is left of it, too.'

/** The founder asks again in the same words: only the reasons say what is left to mend. */
function reasonsOf({ failure }: ConversationMessage, isSteered: boolean) {
  if (!failure) return ''
  if (failure.stage === 'cancelled') return isSteered ? STEERED : ''
  return `What kept it from being saved:\n${failure.message}`
}

export const historyOf = (
  conversation: readonly ConversationMessage[],
  { steers = false }: Pick<GenerationRequest, 'steers'>,
): CreatorInput['history'] =>
  conversation.map((message, at) => {
    const { role, content, questions } = message
    const isSteered = steers && at === conversation.length - 1
    const more = questions ? studioQuestionFormText(questions) : reasonsOf(message, isSteered)
    return { role, content: more ? `${content}\n\n${more}` : content }
  })

export const authorImages = ({ images, earlier }: CheckedRequest): AuthorImage[] =>
  [...images, ...earlier.images].map(({ name, mediaType, dataUrl }, index) => ({
    name: name.split(/[/\\]/).at(-1) || `Image ${index + 1}`,
    path: `inline/image-${index + 1}`,
    note: index < images.length ? 'User-provided visual reference for this design turn.' : CAME_EARLIER,
    mediaType,
    imageDataUrl: dataUrl,
  }))

export function storeFounderMessage(
  store: WorkspaceStore,
  projectId: string,
  { activeScreen, documents, images, instruction, picked }: CheckedRequest,
  at: number,
  fromInitiative: boolean,
): void {
  const attachments = store.saveConversationImages(projectId, images)
  store.appendConversation(projectId, {
    id: randomUUID(),
    role: 'user',
    content: instruction,
    ...(fromInitiative && { fromInitiative }),
    ...(picked.length && {
      selections: picked.map(({ selection, screen }) => selectionChipLabel(selection, screen.name)),
      picked: picked.map(({ selection }) => selection),
    }),
    ...(documents.length && { documents: saveConversationDocuments(store, projectId, documents) }),
    ...(attachments.length && { attachments }),
    ...(activeScreen && { activeScreenId: activeScreen.id }),
    createdAt: new Date(at).toISOString(),
  })
}

export const storeAnswer = (
  store: WorkspaceStore,
  projectId: string,
  answer: Omit<ConversationMessage, 'id' | 'role' | 'createdAt'>,
) =>
  store.appendConversation(projectId, {
    id: randomUUID(),
    role: 'assistant',
    createdAt: new Date().toISOString(),
    ...answer,
  })
