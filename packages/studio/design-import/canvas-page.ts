// Pages that drew the export tool's own design canvas draw the studio's instead.
import { type HtmlTag, insertAt, replaceTags, scanTags } from '../html/tags.ts'
import { HARNESS_SCRIPT_PATH } from '../workspace/canvases/canvas-mode.ts'
import { normalizeRef } from './export-folder.ts'

const HARNESS_TAG = `<script src="${HARNESS_SCRIPT_PATH}" data-quorvane-imported="quorvane-canvas"></script>`

const isScript = (tag: HtmlTag) => tag.kind === 'start' && tag.name === 'script'

/** The last compiled script is the one that draws. */
export function installCanvasHarness(html: string): string {
  const tags = [...scanTags(html)]
  if (tags.some(tag => isScript(tag) && tag.attribute('src') === HARNESS_SCRIPT_PATH)) return html
  const place =
    tags.findLast(tag => isScript(tag) && tag.attribute('data-quorvane-imported')) ??
    tags.findLast(tag => tag.kind === 'end' && tag.name === 'body')
  return place ? insertAt(html, place.start, `${HARNESS_TAG}\n`) : `${html}\n${HARNESS_TAG}\n`
}

/** For a page that was imported before: `isHarnessScript` knows the script that has to go. */
export const prepareCanvasPage = (html: string, isHarnessScript: (path: string) => boolean): string =>
  installCanvasHarness(
    replaceTags(html, tag => {
      const source = isScript(tag) ? tag.attribute('src') : null
      return source !== null && isHarnessScript(normalizeRef(source)) ? '' : undefined
    }),
  )
