// A PNG of one accepted artboard, whatever the canvas shows meanwhile.
import { randomUUID } from 'node:crypto'
import { rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Refused } from '@shared/studio/generation.ts'
import { screenPresentation, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { buildWorkspaceCanvasDocument } from '../../canvas-documents/secure-document.ts'
import { presentDeviceDocument } from '../../chrome/device-document.ts'
import { scanTags } from '../../html/tags.ts'
import type { ExecutePreview } from '../../preview/preview.ts'
import { wholeScreen } from '../../preview/whole-screen.ts'
import { applyColorMode, type ThemeRuntime } from '../../theme/runtime.ts'
import { readWorkspaceProjection } from '../../workspace/pages/page-list.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { refused, type StudioWorkspace } from '../studio-workspace.ts'

const LONGEST_SIDE = 16_384
const MOST_PIXELS = 64_000_000
const PNG_ADDRESS = 'data:image/png;base64,'

export interface ArtboardPng {
  name: string
  bytes: Buffer
  width: number
  height: number
}

export async function renderArtboardPng(
  store: WorkspaceStore,
  projectId: string,
  screenId: string,
  scale: number,
  theme: ThemeRuntime | null,
  execute: ExecutePreview,
  colorMode?: 'dark',
): Promise<ArtboardPng> {
  if (![1, 2, 3].includes(scale)) throw new Error('Choose 1×, 2×, or 3× export size.')
  const set = store.readSet(projectId)
  const screen = set?.screens.find(({ id }) => id === screenId)
  if (!screen) throw new Error('This artboard is no longer available.')
  const width = Math.round(screen.width * scale)
  const height = Math.round(screen.height * scale)
  if (Math.max(width, height) > LONGEST_SIDE || width * height > MOST_PIXELS)
    throw new Error('This export is too large. Choose a smaller scale.')

  const rendered = await execute({
    document: exportedDocument(store, projectId, screen, theme, colorMode),
    ...(colorMode && { colorMode }),
    sourcePath: screen.sourcePath,
    workspaceRoot: null,
    committedProject: { id: projectId, store },
    viewport: wholeScreen(screen, scale).viewport,
    // The founder was told its size.
    whole: { least: screen.height, most: screen.height },
    vision: true,
  })
  const picture = scale === 1 ? rendered.screenshot : rendered.screenshotHiDpi
  // The founder accepted the artboard with the faults that it has; without a picture it didn't render.
  if (!picture?.startsWith(PNG_ADDRESS))
    throw new Error('This artboard could not be rendered. Try exporting it again.')
  if (store.readSet(projectId)?.headCheckpoint !== set?.headCheckpoint)
    throw new Error('The design changed while exporting. Try again.')

  const { default: sharp } = await import('sharp')
  const bytes = await sharp(Buffer.from(picture.slice(PNG_ADDRESS.length), 'base64'))
    .resize(width, height, { position: 'top' })
    .png()
    .toBuffer()
  return { name: exportName(screen.name, scale), bytes, width, height }
}

function exportedDocument(
  store: WorkspaceStore,
  projectId: string,
  screen: WorkspaceScreen,
  theme: ThemeRuntime | null,
  colorMode: 'dark' | undefined,
): string {
  const title = screen.page?.name ?? screen.name
  const accepted = readWorkspaceProjection(store, projectId, screen.id)
  // Designs keep their colours under the mode that the canvas sets; an imported page may name a look of its own.
  const hasLook = [...scanTags(accepted)].some(tag => tag.name === 'html' && tag.attribute('data-theme'))
  const coloured = hasLook && !colorMode ? accepted : applyColorMode(accepted, colorMode ?? 'light')
  const presented = presentDeviceDocument(coloured, screenPresentation(screen), screen, title)
  return buildWorkspaceCanvasDocument(presented, theme, projectId)
}

function exportName(name: string, scale: number): string {
  const plain = name
    .replace(/[^A-Za-z0-9 _-]/g, '-')
    .trim()
    .slice(0, 100)
  return `${plain || 'artboard'}@${scale}x.png`
}

export type ExportResult = { ok: true; cancelled?: true } | Refused

type Asked = [projectId: string, screenId: string, scale: number, colorMode?: 'dark']

/** One at a time: each may hold hundreds of megabytes. */
export function createArtboardExport(
  workspace: StudioWorkspace,
  themeFor: (projectId: string) => ThemeRuntime | null,
) {
  const { host, workspaceStore } = workspace
  let exporting = false

  const requireCurrent = () => {
    if (!workspace.isCurrent()) throw new Error('The workspace changed.')
  }

  async function save(...[projectId, screenId, scale, colorMode]: Asked): Promise<ExportResult> {
    requireCurrent()
    const theme = themeFor(projectId)
    const { execute } = host
    const png = await renderArtboardPng(workspaceStore, projectId, screenId, scale, theme, execute, colorMode)
    requireCurrent()
    if (!host.dialogs) throw new Error('File dialogs run on the Mac.')
    const file = await host.dialogs.savePath(png.name)
    if (file === null) return { ok: true, cancelled: true }
    requireCurrent()
    // The picture that it replaces stays until this one is whole.
    const part = join(dirname(file), `.${randomUUID()}.tmp`)
    try {
      await writeFile(part, png.bytes, { flush: true })
      await rename(part, file)
    } finally {
      await rm(part, { force: true })
    }
    return { ok: true }
  }

  return async (...asked: Asked): Promise<ExportResult> => {
    if (exporting) return { ok: false, error: 'Wait for the current PNG export to finish.' }
    exporting = true
    try {
      return await save(...asked)
    } catch (error) {
      return refused(error)
    } finally {
      exporting = false
    }
  }
}
