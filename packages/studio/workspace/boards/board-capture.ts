import { readdirSync } from 'node:fs'
import type { StudioBoard } from '@shared/studio/board.ts'
import { layoutStudioBoard } from '@shared/studio/board-layout.ts'
import type { Medium } from '@shared/studio/media.ts'
import type { WorkspacePage } from '@shared/studio/page.ts'
import type { ScreenColorModes } from '@shared/studio/project.ts'
import { remapStudioBoard } from '@shared/studio/remap-board.ts'
import { screenDevice, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { placesOf } from '../../bundle/bundle-error.ts'
import type { AcceptedDesign, ExecutePreview, PreviewResult } from '../../preview/preview.ts'
import { previewWorkspace } from '../../preview/preview-workspace.ts'
import { pictureHeight, wholeScreen } from '../../preview/whole-screen.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import { canvasModeInput } from '../canvases/canvas-mode.ts'
import { readWorkspacePages } from '../pages/page-manifest.ts'
import { workspaceScreenColorModes } from '../screens/color-modes.ts'
import { discoverImportedScreens, discoverWorkspaceScreens } from '../screens/discover.ts'
import { buildWorkspaceBoardDocument, isPngDataUrl } from './board-document.ts'

export interface BoardPreviewRequest {
  workspaceRoot: string
  pageId: string
  /** Only this section of the board. */
  sectionId?: string
  renderMode?: 'light' | 'dark'
  /** The frame of screens without a saved one. */
  medium: Medium
  /** The project's current screens, which keep their ids and sizes. */
  existingScreens?: readonly WorkspaceScreen[]
  theme?: ThemeRuntime
  /** Whose faults stand in no one's way. */
  accepted?: AcceptedDesign
  signal?: AbortSignal
}

export interface BoardRenderers {
  /** Renders one screen of the working tree. */
  preview?: typeof previewWorkspace
  /** Renders a finished document. */
  execute: ExecutePreview
}

export interface BoardPreviewResult {
  ok: boolean
  errors: string[]
  pageId: string
  sectionId?: string
  width: number
  height: number
  scale: number
  screenIds: string[]
  /** A PNG data address, only when `ok`. */
  screenshot?: string
}

const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** Captures a named page as the founder sees it on the canvas. Every failure ends in `errors`; it never throws. */
export async function previewWorkspaceBoard(
  request: BoardPreviewRequest,
  renderers: BoardRenderers,
): Promise<BoardPreviewResult> {
  const { pageId, sectionId } = request
  const result: BoardPreviewResult = {
    ok: false,
    errors: [],
    pageId,
    ...(sectionId !== undefined && { sectionId }),
    width: 0,
    height: 0,
    scale: 1,
    screenIds: [],
  }
  try {
    await capture(request, renderers, result)
  } catch (error) {
    result.errors.push(messageOf(error))
  }
  return result
}

function assertNotCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new Error('Board preview was cancelled.')
}

async function capture(
  request: BoardPreviewRequest,
  renderers: BoardRenderers,
  result: BoardPreviewResult,
): Promise<void> {
  const { signal, pageId, sectionId } = request
  assertNotCancelled(signal)
  const { screens, board, modes } = selectScreens(request)
  result.screenIds = screens.map(screen => screen.id)
  if (!screens.length) {
    const section = sectionId === undefined ? '' : ` section "${sectionId}"`
    throw new Error(`Page "${pageId}"${section} has no screens to render.`)
  }

  const screenshots = new Map<string, string>()
  const rendered: WorkspaceScreen[] = []
  for (const screen of screens) {
    assertNotCancelled(signal)
    const colorMode = request.renderMode === 'dark' && !modes.has(screen.id) ? 'dark' : undefined
    try {
      const { height, screenshot } = await renderScreen(screen, colorMode, request, renderers)
      screenshots.set(screen.id, screenshot)
      rendered.push({ ...screen, height })
    } catch (error) {
      assertNotCancelled(signal)
      result.errors.push(
        `${screen.sourcePath}: ${[messageOf(error), ...placesOf(error).slice(0, 5)].join('; ')}`,
      )
    }
  }
  if (result.errors.length) return

  const { document, ...size } = buildWorkspaceBoardDocument({
    layout: layoutStudioBoard(rendered, board),
    screenshots,
  })
  Object.assign(result, size)
  assertNotCancelled(signal)
  const picture = await renderers.execute({
    document,
    sourcePath: `pages.json#${pageId}${sectionId === undefined ? '' : `/${sectionId}`}`,
    workspaceRoot: null,
    viewport: { width: size.width, height: size.height, scale: 1 },
    vision: true,
    ...(signal && { signal }),
  })
  assertNotCancelled(signal)
  if (!picture.ok) {
    const errors = renderErrors(picture)
    result.errors.push(...(errors.length ? errors : ['Board capture failed.']))
  } else if (!isPngDataUrl(picture.screenshot))
    result.errors.push('Board capture did not return a PNG screenshot.')
  else {
    result.ok = true
    result.screenshot = picture.screenshot
  }
}

interface Selection {
  screens: WorkspaceScreen[]
  board: StudioBoard
  modes: ReadonlyMap<string, ScreenColorModes>
}

/** The page's screens and board in the wanted mode; of a light and dark pair only one member shows. */
function selectScreens(request: BoardPreviewRequest): Selection {
  const { workspaceRoot, pageId, sectionId, renderMode = 'light', medium, existingScreens = [] } = request
  if (![medium.width, medium.minHeight].every(size => Number.isFinite(size) && size > 0))
    throw new Error('Screen viewport dimensions must be positive finite numbers')
  const pages = readWorkspacePages(workspaceRoot)
  const page = requirePage(workspaceRoot, pages, pageId)
  // Another page may name whole imported pages, which only the discovery of imported projects finds.
  const screensOfProject = pages.every(isGenerated)
    ? discoverWorkspaceScreens(workspaceRoot, medium, existingScreens)
    : discoverImportedScreens(workspaceRoot, existingScreens, medium)
  const onPage = screensOfProject.filter(screen => screen.page?.id === pageId)
  const modes = workspaceScreenColorModes(onPage)
  const variant = (id: string) => modes.get(id)?.[renderMode] ?? id
  const board = remapStudioBoard(
    page.board ?? {},
    new Map(onPage.map(screen => [screen.sourcePath, variant(screen.id)])),
  )
  const byId = new Map(onPage.map(screen => [screen.id, screen]))
  const screens = onPage
    .filter(({ id }) => (modes.get(id)?.light ?? id) === id)
    .map(({ id }) => byId.get(variant(id))!)
  return sectionId === undefined
    ? { screens, board, modes }
    : { ...onlySection(screens, board, sectionId, pageId), modes }
}

const isGenerated = (page: WorkspacePage) => page.screens.every(source => source.startsWith('screens/'))

function requirePage(workspaceRoot: string, pages: readonly WorkspacePage[], pageId: string): WorkspacePage {
  const page = pages.find(page => page.id === pageId)
  if (!page) {
    const hasHtml = readdirSync(workspaceRoot).some(name => /\.html?$/i.test(name))
    const hint = hasHtml ? ' For imported root HTML, use render_workspace instead.' : ''
    throw new Error(`Page "${pageId}" was not found in pages.json.${hint}`)
  }
  if (!isGenerated(page))
    throw new Error(
      'Imported root HTML is already a complete page; use render_workspace instead of composing a board.',
    )
  return page
}

function onlySection(
  screens: WorkspaceScreen[],
  board: StudioBoard,
  sectionId: string,
  pageId: string,
): Omit<Selection, 'modes'> {
  const section = board.sections?.find(section => section.id === sectionId)
  if (!section) throw new Error(`Section "${sectionId}" was not found on page "${pageId}".`)
  const members = new Set(section.screens.map(item => item.screen))
  return {
    screens: screens.filter(screen => members.has(screen.id)),
    board: {
      ...board,
      sections: [section],
      connections: (board.connections ?? []).filter(({ from, to }) => members.has(from) && members.has(to)),
      notes: (board.notes ?? []).filter(({ screen }) => screen === undefined || members.has(screen)),
    },
  }
}

async function renderScreen(
  screen: WorkspaceScreen,
  colorMode: 'dark' | undefined,
  { accepted, workspaceRoot, theme, signal }: BoardPreviewRequest,
  { preview = previewWorkspace, execute }: BoardRenderers,
): Promise<{ height: number; screenshot: string }> {
  const device = screenDevice(screen)
  const { viewport, whole } = wholeScreen(screen, 1)
  const result = await preview(
    {
      workspaceRoot,
      sourcePath: screen.sourcePath,
      viewport,
      whole,
      vision: true,
      ...canvasModeInput(screen),
      ...(device && { device }),
      ...(theme && { theme }),
      ...(accepted && { accepted }),
      ...(colorMode && { colorMode }),
      ...(signal && { signal }),
    },
    execute,
  )
  assertNotCancelled(signal)
  if (!result.ok) throw new Error(renderErrors(result).join('; ') || 'Screen preview failed.')
  if (!isPngDataUrl(result.screenshot)) throw new Error('Screen preview did not return a PNG screenshot.')
  return { height: pictureHeight(whole, result.metrics.height), screenshot: result.screenshot }
}

const renderErrors = ({ reason, consoleErrors, assetErrors, tokenErrors }: PreviewResult): string[] => [
  ...(reason ? [reason] : []),
  ...consoleErrors
    .filter(entry => entry.level === 'error')
    .slice(0, 5)
    .map(entry => entry.message),
  ...assetErrors.slice(0, 5).map(entry => `Asset failed: ${entry.url}`),
  ...tokenErrors.slice(0, 5).map(({ file, line, message }) => `${file}:${line} ${message}`),
]
