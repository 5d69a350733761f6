// Pictures of an imported design's own pages, which show an author its language better than any words.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import type { AuthorImage } from '../../author/index.ts'
import type { ExecutePreview } from '../../preview/preview.ts'
import { previewWorkspace } from '../../preview/preview-workspace.ts'
import { canvasModeInput } from '../../workspace/canvases/canvas-mode.ts'

const DESIGN_SYSTEM = /\b(?:design system|style guide|ui kit|components?)\b/i
const APP = /\b(?:mobile|app)\b/i
const SITE = /\bsite\b|\blanding|\bweb/i

/** The page that shows the design system, and the one nearest to what is asked for. */
export function importedReferenceScreens(
  screens: readonly WorkspaceScreen[],
  instruction: string,
  targetWidth: number,
): WorkspaceScreen[] {
  const candidates = screens.filter(({ sourcePath }) => !sourcePath.startsWith('screens/'))
  const system = candidates.find(({ name }) => DESIGN_SYSTEM.test(name))
  const words = new Set(instruction.toLowerCase().match(/[a-z0-9]{4,}/g))
  const score = ({ name }: WorkspaceScreen) => {
    const lower = name.toLowerCase()
    const named = [...words].filter(word => lower.includes(word)).length
    const fits = targetWidth <= 600 ? (APP.test(name) ? 100 : 0) : SITE.test(name) ? 40 : 0
    return 20 * named + fits
  }
  const [best] = candidates.filter(screen => screen !== system).sort((a, b) => score(b) - score(a))
  return [system, best].filter(screen => screen !== undefined)
}

export async function renderImportedReferences(
  input: {
    workspaceRoot: string
    screens: readonly WorkspaceScreen[]
    instruction: string
    targetWidth: number
    signal?: AbortSignal
  },
  execute: ExecutePreview,
): Promise<AuthorImage[]> {
  const { workspaceRoot, screens, instruction, targetWidth, signal } = input
  const chosen = importedReferenceScreens(screens, instruction, targetWidth)
  const images = await Promise.all(
    chosen.map(async (screen, index): Promise<AuthorImage[]> => {
      const { name, sourcePath, width, height } = screen
      const viewport = { width, height: Math.min(Math.max(height, 720), 1000) }
      const preview = await previewWorkspace(
        {
          workspaceRoot,
          sourcePath,
          ...canvasModeInput(screen),
          viewport,
          vision: true,
          ...(signal && { signal }),
        },
        execute,
      ).catch(() => undefined)
      if (!preview?.screenshot) return []
      return [
        {
          name: `Imported reference — ${name}`,
          path: `inline/imported-reference-${index + 1}`,
          note: `Mandatory visual authority rendered from ${sourcePath}. Match what is visible here rather than inventing a nearby style.`,
          mediaType: 'image/png',
          imageDataUrl: preview.screenshot,
        },
      ]
    }),
  )
  return images.flat()
}
