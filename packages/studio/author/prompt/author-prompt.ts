// What the design author is told at the start of a turn. The order of the paragraphs is that of the work.
import { attachmentKindLabel, formatAttachmentSize } from '@shared/studio/attachment-kinds.ts'
import { STUDIO_PAGE_GUIDANCE } from '../../workspace/pages/page-guidance.ts'
import { fansOut } from '../command/fans-out.ts'
import type { AuthorDocument, AuthorImage, CreatorInput, TurnSeed } from '../creator.ts'
import { ATTACHMENTS_DIRECTORY } from '../paths.ts'
import { attachedImage } from '../tools/reference-images.ts'
import { CODE_IMPORT_FAN_OUT, CODE_IMPORT_SERIAL } from './code-import.ts'
import * as say from './paragraphs.ts'

const MOST_MESSAGES = 8
const LONGEST_MESSAGE = 8000
const MOST_FOREIGN_CHANGES = 40

/** A session that begins anew knows nothing of the turns before it. */
export function authorPrompt(input: CreatorInput, { isNewSession = false } = {}): string {
  const { attended = false, turnSeed, history, contextPacket, artifactDesignMd, documents = [] } = input
  const isFannedOut = fansOut(input)
  return [
    say.ROLE,
    say.AUTHORITY,
    ...(input.allowQuestions ? [say.QUESTION_GUIDANCE] : []),
    readingParagraph(turnSeed, isNewSession),
    say.toolsParagraph(isFannedOut),
    ...(input.codeImport ? [isFannedOut ? CODE_IMPORT_FAN_OUT : CODE_IMPORT_SERIAL] : []),
    say.RUNNING_APP,
    say.ASSETS,
    say.SCREENS,
    say.FILES_AND_MODES,
    STUDIO_PAGE_GUIDANCE,
    `${attended ? say.RENDERING_ATTENDED : say.RENDERING_UNATTENDED} ${say.HONESTY}`,
    say.RENDER_WORKSPACE_INPUT,
    attended ? say.RENDER_BOARD_INPUT : `${say.RENDER_BOARD_INPUT} ${say.BOARD_REVIEW}`,
    imagesPromptLine(input.attachments ?? []),
    documentsPromptLine(documents),
    attended ? say.CHECKS_ATTENDED : say.CHECKS_UNATTENDED,
    ...(attended && !input.codeImport ? [say.WISHES_AND_CHECKS] : []),
    say.REPLY,
    '',
    'User instruction:',
    input.instruction,
    ...block('Recent conversation:', historyText(history)),
    ...block('Since your last turn:', turnSeed && turnSeedText(turnSeed)),
    ...block('Supplied context packet:', turnSeed && !isNewSession ? null : contextPacket),
    ...block('Supplied artifact DESIGN.md:', artifactDesignMd),
    '',
    attended
      ? 'When finished, give a concise account of what you changed.'
      : 'When finished, give a concise account of what you changed and the screens you rendered.',
  ].join('\n')
}

const block = (heading: string, text: string | null | undefined) => (text ? ['', heading, text] : [])

function readingParagraph(seed: TurnSeed | undefined, isNewSession: boolean): string {
  const hasForeignChanges = seed?.changedOnDisk?.length
  return [
    ...(!seed || isNewSession ? [say.READ_EVERYTHING] : []),
    ...(hasForeignChanges ? [say.READ_FOREIGN_CHANGES] : []),
    ...(seed && !isNewSession && !hasForeignChanges ? [say.READ_WHAT_IS_NEEDED] : []),
    say.REFERENCE_WINS,
  ].join(' ')
}

const historyText = (history: CreatorInput['history']): string =>
  history
    .slice(-MOST_MESSAGES)
    .map(({ role, content }) => `${role}: ${content.slice(0, LONGEST_MESSAGE)}`)
    .join('\n\n')

function imagesPromptLine(images: readonly AuthorImage[]): string {
  const unseen = images.filter(image => !attachedImage(image)).map(({ name }) => name)
  const seen = images.length - unseen.length
  return [
    seen
      ? `${seen} user-attached image reference(s) are available. Use list_reference_images, then read_attached_image for the images you need. One that belongs in the design itself, such as the founder’s own photo or logo, comes into it with copy_repository_asset.`
      : 'No user-attached image references are available for this turn.',
    // The founder sees these in the conversation, and would wonder why their logo or photo was passed over.
    ...(unseen.length
      ? [
          `The founder attached ${unseen.join(', ')} too, in a format that you can’t be shown: say so in your reply, and ask for a PNG or JPEG.`,
        ]
      : []),
  ].join(' ')
}

/** Said of files beside those of the latest message. Whatever was sent last is listed first. */
export const CAME_EARLIER =
  'Came with an earlier message that was not carried out yet. Where it contradicts a file listed before it, go by that file.'

export function documentsPromptLine(documents: readonly AuthorDocument[]): string {
  if (!documents.length) return 'No user-attached documents are available for this turn.'
  const list = documents
    .map(({ name, mediaType, bytes }) => {
      return `${name} (${attachmentKindLabel(mediaType)}, ${formatAttachmentSize(bytes.length)})`
    })
    .join('; ')
  const earlier = documents.flatMap(({ name, isEarlier }) => (isEarlier ? `${name}: ${CAME_EARLIER}` : []))
  return [
    `${documents.length} user-attached document(s) are in ${ATTACHMENTS_DIRECTORY}/. Read them with the Read tool before designing (PDFs page by page; a Word document has a Markdown companion with its text): ${list}.`,
    ...earlier,
  ].join(' ')
}

export function turnSeedText(seed: TurnSeed): string {
  const { changedPaths, pageIds, lastReviewStatus, lastReviewSummary, changedOnDisk = [] } = seed
  const summary = lastReviewSummary ? ` — ${lastReviewSummary}` : ''
  const unnamed = changedOnDisk.length - MOST_FOREIGN_CHANGES
  const foreign = changedOnDisk.slice(0, MOST_FOREIGN_CHANGES).join(', ')
  return [
    `Changed since then: ${changedPaths.join(', ') || 'nothing'}`,
    `Pages: ${pageIds.join(', ') || 'none'}`,
    `Last review: ${lastReviewStatus}${summary}`,
    ...(foreign
      ? [`Changed on disk since then, not by you: ${foreign}${unnamed > 0 ? `, and ${unnamed} more` : ''}`]
      : []),
  ].join('\n')
}
