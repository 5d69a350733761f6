import type { CanvasMode } from '@shared/studio/canvas.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { scriptLiteral } from '../../html/escape.ts'
import { type HtmlTag, insertAt, scanTags } from '../../html/tags.ts'
import { artboardKey } from './artboard-screens.ts'

/** The working tree's copy of the shipped canvas harness. */
export const HARNESS_SCRIPT_PATH = '_imported/js/quorvane-canvas.js'

export const canvasModeFor = ({ artboard }: Pick<WorkspaceScreen, 'artboard'>): CanvasMode | undefined =>
  artboard && { artboard: artboardKey(artboard) }

/** Merged into a preview or bundle request. */
export function canvasModeInput(screen: Pick<WorkspaceScreen, 'artboard'>): { canvasMode?: CanvasMode } {
  const canvasMode = canvasModeFor(screen)
  return canvasMode ? { canvasMode } : {}
}

// In order of preference; the mode must be set before the harness runs.
const PLACES: ((tag: HtmlTag) => boolean)[] = [
  tag => isScript(tag) && tag.attribute('src') === HARNESS_SCRIPT_PATH,
  tag => isScript(tag) && /\sdata-quorvane-imported/i.test(tag.attributes),
  tag => tag.name === 'body' && tag.kind === 'end',
]
const isScript = ({ name, kind }: HtmlTag) => name === 'script' && kind === 'start'

export function injectCanvasMode(html: string, mode: CanvasMode): string {
  const script = `<script data-quorvane-canvas-mode>window.__quorvaneCanvasMode=${scriptLiteral(mode)}</script>`
  const tags = [...scanTags(html)]
  const place = PLACES.map(isPlace => tags.find(isPlace)).find(Boolean)
  return insertAt(html, place?.start ?? html.length, script)
}
