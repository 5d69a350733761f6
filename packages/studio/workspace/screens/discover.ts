// Nothing declares the screens of a project: they are read from what lies in its working tree, each time.
import { join } from 'node:path'
import type { Medium } from '@shared/studio/media.ts'
import type { WorkspacePage } from '@shared/studio/page.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { isWideFrame } from '@shared/studio/viewport.ts'
import { canvasScreens } from '../canvases/artboard-screens.ts'
import { readCanvasRegistryEntry, registryHasArtboards } from '../canvases/registry.ts'
import { entryAt } from '../files/durable.ts'
import { applyWorkspacePages } from '../pages/apply-pages.ts'
import { readWorkspacePages } from '../pages/page-manifest.ts'
import { humanName, preferredScreenId, uniqueScreenId } from './names.ts'
import { sourceViewport } from './screen-frame.ts'
import { canonicalSemanticScreens, separatedScreenPaths, topLevelPages } from './sources.ts'

const ROW_GAP = 40

/** An author lists a flow before it writes the screens of it. */
export interface Discovery {
  /** Also screens that a page lists and nobody has written yet; without it they are an error. */
  withUnwritten?: boolean
}

function generatedSources(
  workspaceRoot: string,
  pages: readonly WorkspacePage[],
  { withUnwritten = false }: Discovery,
): string[] {
  const listed = new Set(pages.flatMap(page => page.screens))
  const written = separatedScreenPaths(workspaceRoot)
  const unwritten = withUnwritten ? unwrittenScreens(workspaceRoot, [...listed]) : []
  return canonicalSemanticScreens([...written, ...unwritten].sort(), listed)
}

export const unwrittenScreens = (workspaceRoot: string, listed: readonly string[]): string[] =>
  listed.filter(source => source.startsWith('screens/') && !entryAt(join(workspaceRoot, source)))

function newScreen(
  sourcePath: string,
  pages: readonly WorkspacePage[],
  medium: Medium,
  existing: readonly WorkspaceScreen[],
  claimed: Set<string>,
): WorkspaceScreen {
  const id = uniqueScreenId(preferredScreenId(sourcePath), sourcePath, claimed)
  claimed.add(id)
  const viewport = sourceViewport(sourcePath, pages, medium, existing)
  const { width, height } = viewport
  // The founder may have given it another one.
  const known = existing.find(screen => screen.sourcePath === sourcePath && !screen.artboard)
  const { name = humanName(sourcePath) } = known ?? {}
  return { id, name, sourcePath, x: 0, y: 0, width, height, viewport }
}

/** The screens of a project made in the studio, laid out on one row. */
export function discoverWorkspaceScreens(
  workspaceRoot: string,
  medium: Medium,
  existing: readonly WorkspaceScreen[] = [],
  discovery: Discovery = {},
): WorkspaceScreen[] {
  const pages = readWorkspacePages(workspaceRoot)
  const claimed = new Set<string>()
  const screens = generatedSources(workspaceRoot, pages, discovery).map((source): WorkspaceScreen => {
    const screen = newScreen(source, pages, medium, existing, claimed)
    return isWideFrame(screen.viewport) ? { ...screen, device: { platform: 'none' } } : screen
  })
  let x = 0
  return applyWorkspacePages(screens, pages).map(screen => {
    const placed = { ...screen, x }
    x += screen.width + ROW_GAP
    return placed
  })
}

/** The screens of an imported project: known ones keep their ids and places, new ones join the row. */
export function discoverImportedScreens(
  workspaceRoot: string,
  existing: readonly WorkspaceScreen[],
  medium: Medium,
  discovery: Discovery = {},
): WorkspaceScreen[] {
  const pages = readWorkspacePages(workspaceRoot)
  const knownSources = new Map(
    existing.filter(screen => !screen.artboard).map(screen => [screen.sourcePath, screen]),
  )
  const knownArtboards = new Map(
    existing.filter(screen => screen.artboard).map(screen => [screen.id, screen]),
  )
  let cursor = 0
  /** Keeps a known place and puts anything else at the end of the row. */
  const place = (screen: WorkspaceScreen, known: WorkspaceScreen | undefined): WorkspaceScreen => {
    const placed = { ...screen, x: known?.x ?? cursor, y: known?.y ?? 0 }
    cursor = Math.max(cursor, placed.x + placed.width + ROW_GAP)
    return placed
  }

  const canvasOf = (source: string) => {
    const registry = readCanvasRegistryEntry(workspaceRoot, source)?.registry
    return registry && registryHasArtboards(registry) ? registry : undefined
  }
  const sources = [
    ...topLevelPages(workspaceRoot).map(source => ({ source, canvas: canvasOf(source) })),
    ...generatedSources(workspaceRoot, pages, discovery).map(source => ({ source, canvas: undefined })),
  ].map(found => ({ ...found, known: found.canvas ? undefined : knownSources.get(found.source) }))
  // A new page that comes first must not take the id of a known screen.
  const claimed = new Set(sources.flatMap(({ known }) => known?.id ?? []))
  const screens = sources.flatMap(({ source, canvas, known }) =>
    canvas
      ? canvasScreens(source, canvas, claimed).map(screen => place(screen, knownArtboards.get(screen.id)))
      : [place(known ?? newScreen(source, pages, medium, existing, claimed), known)],
  )
  return applyWorkspacePages(screens, pages)
}
