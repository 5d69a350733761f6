// Which screens share a page document, and under which key. The canvas groups its pages by the same rules.
import type { StudioBoard } from '@shared/studio/board.ts'
import { remapStudioBoard } from '@shared/studio/remap-board.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { workspaceScreenColorModes } from '../workspace/screens/color-modes.ts'

export interface PageDocumentGroup {
  /** "board:<page id>", with ":dark" for the dark variant. */
  key: string
  board?: StudioBoard
  screens: WorkspaceScreen[]
}

export function pageDocumentGroups(screens: readonly WorkspaceScreen[]): PageDocumentGroup[] {
  const pairs = workspaceScreenColorModes(screens)
  const byId = new Map(screens.map(screen => [screen.id, screen]))
  const pageIds = [...new Set(screens.flatMap(screen => screen.page?.id ?? []))]
  const members = pageIds.length
    ? pageIds.map(id => [id, screens.filter(screen => screen.page?.id === id)] as const)
    : [['canvas', screens] as const]

  return members.flatMap(([id, group]) => {
    const light = group.filter(screen => (pairs.get(screen.id)?.light ?? screen.id) === screen.id)
    if (!light.length) return []
    const board = light[0]!.page?.board
    const page = { key: `board:${id}`, board, screens: light }
    const darkIds = new Map(
      light.flatMap(({ id }) => {
        const pair = pairs.get(id)
        return pair ? [[id, pair.dark] as const] : []
      }),
    )
    if (!darkIds.size) return [page]
    const dark = light.map(screen => {
      const sibling = byId.get(darkIds.get(screen.id) ?? '')
      return sibling ? { ...sibling, name: screen.name } : screen
    })
    return [
      page,
      { key: `${page.key}:dark`, board: board && remapStudioBoard(board, darkIds), screens: dark },
    ]
  })
}

/** The file of an imported canvas when the group shows artboards of one file and nothing else. */
export function canvasFileOf({ screens }: PageDocumentGroup): string | undefined {
  const file = screens[0]?.sourcePath
  return screens.every(screen => screen.artboard && screen.sourcePath === file) ? file : undefined
}
