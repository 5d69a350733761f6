// How an open project shows: its screens side by side on one canvas, or one page at a time.
import type { StudioBoard } from '@shared/studio/board.ts'
import type { ProjectSummary, WorkspacePageEntry } from '@shared/studio/project.ts'
import { remapStudioBoard } from '@shared/studio/remap-board.ts'
import type { ColorMode } from '../../lib/color-mode.ts'

export type ProjectView =
  | {
      kind: 'feature'
      /** The named page; a project without named pages is one canvas. */
      pageId: string | null
      pages: WorkspacePageEntry[]
      board: StudioBoard | undefined
      /** What the studio calls the whole page's document. */
      documentKey: string
    }
  | { kind: 'page'; page: WorkspacePageEntry | null }

export const isDarkMember = ({ id, colorModes }: WorkspacePageEntry) =>
  colorModes !== undefined && colorModes.light !== id

/** The entry that shows the same screen in this mode, where there is one. */
export const memberOf = (entry: WorkspacePageEntry, mode: ColorMode, pages: readonly WorkspacePageEntry[]) =>
  pages.find(({ id }) => id === entry.colorModes?.[mode])

export function projectView(
  origin: ProjectSummary['origin'],
  pages: readonly WorkspacePageEntry[],
  visible: WorkspacePageEntry | null,
  mode: ColorMode,
): ProjectView {
  const pageId = visible?.page?.id ?? null
  const isOneCanvas =
    origin !== 'import' &&
    pages.length > 0 &&
    pages.every(entry => !entry.page && entry.projectionKind === 'checkpoint-document')
  if (pageId === null && !isOneCanvas) return { kind: 'page', page: visible }

  const lights = pages.filter(
    entry =>
      (pageId === null || entry.page?.id === pageId) &&
      entry.projectionKind !== 'empty-page' &&
      !isDarkMember(entry),
  )
  const shown = lights.map(light => {
    const member = memberOf(light, mode, pages)
    return member ? { ...member, name: light.name } : light
  })
  const ids = new Map(
    pages.flatMap(entry => {
      const member = entry.colorModes?.[mode]
      return member !== undefined && shown.some(({ id }) => id === member) ? [[entry.id, member]] : []
    }),
  )
  const board = visible?.page?.board
  const isDarkRendering = mode === 'dark' && shown.some(entry => entry.colorModes)
  return {
    kind: 'feature',
    pageId,
    pages: shown,
    board: board && remapStudioBoard(board, ids),
    documentKey: `board:${pageId ?? 'canvas'}${isDarkRendering ? ':dark' : ''}`,
  }
}

/** Changes whenever a page's content or the theme did. */
export const pageSignature = (pages: readonly WorkspacePageEntry[], themeRevision: string | null) =>
  [
    ...pages.map(({ id, contentHash = 'uncommitted' }) => `${id}:${contentHash}`),
    `theme:${themeRevision ?? 'none'}`,
  ].join('|')
