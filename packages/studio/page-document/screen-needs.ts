// Screens of one page share a document. One that asks the window or the document about itself would be answered for
// the whole page, so it gets a frame.
import path from 'node:path'
import { isBinaryAsset, isStylesheet } from '../bundle/module-kinds.ts'
import { relatedSources } from '../bundle/related-sources.ts'
import { pathInside } from '../redaction/redact.ts'
import { hasDarkDesign } from '../theme/dark-mode.ts'

const NEEDS_OWN_DOCUMENT = [
  /\b(?:matchMedia|innerWidth|innerHeight|visualViewport)\b/,
  // A screen scrolls inside its host, and the window never does.
  /\b(?:scrollX|scrollY|pageXOffset|pageYOffset)\b/,
  /(?:(?<![\w$.])|\b(?:window|document|globalThis)\.)(?:addEventListener\(\s*['"`]scroll|onscroll\b|scroll(?:To|By)\()/,
  /@media[^{]{0,300}(?:width|height)/,
  /\bdocument\s*\.\s*(?:body|documentElement|getElement\w+|querySelector\w*)\b/,
  // Answered in the pixels of the zoomed canvas.
  /\b(?:getBoundingClientRect|getClientRects|clientX|clientY|pageX|pageY)\b/,
  // A page can tell its frames which colour mode they are in, but not its own media queries.
  /\bprefers-color-scheme\b|\blight-dark\(/,
  // Every "rem" of a document is measured by the font of its root.
  /(?:^|[\s,}])(?:html|:root)\b[^{}]{0,100}\{[^{}]*(?<![\w-])font(?:-size)?\s*:(?!\s*(?:16px|100%|1rem))/,
  // The class names of a CSS module are made for one stylesheet of the whole document.
  /\.module\.css['"]/,
]
/** A file that the source names itself, rather than importing it. */
const NEIGHBOUR = /(?<!\b(?:from|import|require)[\s(]*)["'`]((?!\/)[^"'`:\n]+\.\w+)["'`]/g

export interface ScreenNeeds {
  ownDocument: boolean
  /** Its sources know what to look like in the dark. */
  darkMode: boolean
}

export function screenNeeds(workspaceRoot: string, file: string): ScreenNeeds {
  const folder = path.posix.join('/', pathInside(workspaceRoot, file) ?? '', '..')
  // Addresses start from the screen's folder in a document of its own, and from the project's root on a page.
  const namesNeighbour = (text: string) =>
    [...text.matchAll(NEIGHBOUR)].some(
      ([, address]) =>
        (isBinaryAsset(address!) || address!.endsWith('.json')) &&
        path.posix.join(folder, address!) !== path.posix.join('/', address!),
    )
  const needs: ScreenNeeds = { ownDocument: false, darkMode: false }
  for (const { file: source, text } of relatedSources(workspaceRoot, file)) {
    needs.darkMode ||= hasDarkDesign(text)
    needs.ownDocument ||=
      NEEDS_OWN_DOCUMENT.some(sign => sign.test(text)) || (!isStylesheet(source) && namesNeighbour(text))
  }
  return needs
}
