// The founder's words with what the founder sees but doesn't say: the picked elements, the open page, the usual frame.
import type { Medium } from '@shared/studio/media.ts'
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import { isEmptyPageId, pageIdFromEmptyPageId, type WorkspaceScreen } from '@shared/studio/screen.ts'
import type { StudioSelection } from '@shared/studio/selection.ts'

export interface PickedElement {
  selection: StudioSelection
  screen: WorkspaceScreen
}

export function selectionsInstruction(picked: readonly PickedElement[]): string {
  if (!picked.length) return ''
  const lines = picked.map(({ selection: { src, tag, label }, screen: { name, sourcePath } }) =>
    tag === 'screen'
      ? `- ${sourcePath}, the whole ${name} screen`
      : `- ${src ?? sourcePath} <${tag}> ${JSON.stringify(label)} on ${name}`,
  )
  return [
    'Selected elements: the founder clicked these on the canvas, and the instruction is about them.',
    ...lines,
  ].join('\n')
}

/** Whoever clicked a screen may only have tried it: it says what "here" is, and not yet what the words are about. */
const activeScreenInstruction = ({ name, sourcePath }: WorkspaceScreen) =>
  `The founder has clicked ${sourcePath} on the canvas, the ${name} screen, which has a blue frame there: "here" and "this screen" mean it. What they ask for may still be about the whole page, or about other screens.`

const fallbackLine = ({ id, width, minHeight }: Medium) =>
  `Studio fallback for new, unconfigured screens: ${id}, ${width} × ${minHeight}. This is only a fallback and not a product requirement. Give a new page one of the official artboards in \`pages.json\`. Keep existing viewports on follow-ups. Use per-source viewports for responsive variants. Width and height given to a preview don't resize the saved board.`

const KEEP_THE_REST = 'Preserve unrelated work.'

/** Only artboards show beside artboards. */
const NOT_LISTED =
  "It is an imported canvas, which `pages.json` can't list: what should stand on it becomes one more artboard of it, and other screens get a page of another name. "

/** What "this page" means; nothing when no page is open. */
function editScope(entry: WorkspacePageEntry | undefined, accepted: readonly WorkspaceScreen[]): string {
  if (!entry) return ''
  if (isEmptyPageId(entry.id))
    return `Quorvane edit scope: "${entry.name}" is the selected page and has no screens yet. Create its screens and list them under the existing page id "${pageIdFromEmptyPageId(entry.id)}" in \`pages.json\`. ${KEEP_THE_REST}`
  const screen = accepted.find(({ id }) => id === entry.id)
  if (!screen) return ''
  if (!screen.page)
    return `Quorvane edit scope: the current legacy page contains ${screen.sourcePath}. Refine the requested journey and its dependencies. When you organise the work, group related states under one named page in \`pages.json\`; for independent new work follow the page-organisation rules. ${KEEP_THE_REST}`
  const { page } = screen
  const sources = accepted.filter(other => other.page?.id === page.id).map(other => other.sourcePath)
  const canvas = screen.artboard ? NOT_LISTED : ''
  return `Quorvane edit scope: "${page.name}" is the selected page, containing ${sources.join(', ')}. This is page-level context and not a selected screen. Keep the page's flow together when you refine it. ${canvas}An explicit request for a new page or for broader work overrides this scope. ${KEEP_THE_REST}`
}

export function authorInstruction(input: {
  instruction: string
  hostNote?: string | undefined
  picked: readonly PickedElement[]
  activeScreen?: WorkspaceScreen | undefined
  medium: Medium
  entry: WorkspacePageEntry | undefined
  acceptedScreens: readonly WorkspaceScreen[]
  hasImportedReferences: boolean
}): string {
  return [
    input.instruction,
    input.hostNote ?? '',
    selectionsInstruction(input.picked),
    input.activeScreen && !input.picked.length ? activeScreenInstruction(input.activeScreen) : '',
    fallbackLine(input.medium),
    input.hasImportedReferences
      ? 'Quorvane has attached rendered pages from this imported project. They are mandatory visual authorities for this turn.'
      : '',
    editScope(input.entry, input.acceptedScreens),
  ]
    .filter(Boolean)
    .join('\n\n')
}
