import type { CanvasMode } from '@shared/studio/canvas.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { scriptLiteral } from '../../html/escape.ts'

/** The working tree's copy of the shipped canvas harness. */
export const HARNESS_SCRIPT_PATH = '_imported/js/quorvane-canvas.js'

export const canvasModeFor = ({ artboard }: Pick<WorkspaceScreen, 'artboard'>): CanvasMode | undefined =>
  artboard && { artboard: `${artboard.section}/${artboard.id}` }

/** Merged into a preview or bundle request. */
export function canvasModeInput(screen: Pick<WorkspaceScreen, 'artboard'>): { canvasMode?: CanvasMode } {
  const canvasMode = canvasModeFor(screen)
  return canvasMode ? { canvasMode } : {}
}

// In order of preference; the mode must be set before the harness runs.
const PLACES = [
  /<script(?=\s)[^>]*?\ssrc\s*=\s*(["'])_imported\/js\/quorvane-canvas\.js\1/i,
  /<script(?=\s)[^>]*?\sdata-quorvane-imported(?![\w])/i,
  /<\/body\s*>/i,
]

export function injectCanvasMode(html: string, mode: CanvasMode): string {
  const script = `<script data-quorvane-canvas-mode>window.__quorvaneCanvasMode=${scriptLiteral(mode)}</script>`
  for (const place of PLACES) {
    const at = html.search(place)
    if (at >= 0) return html.slice(0, at) + script + html.slice(at)
  }
  return html + script
}
