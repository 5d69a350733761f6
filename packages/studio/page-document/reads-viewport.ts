// Screens of one page share a document. One that asks the window or the document about itself would be answered for
// the whole page, so it gets a frame.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { isBinaryAsset, isStylesheet } from '../bundle/module-kinds.ts'
import { resolveCandidate } from '../bundle/resolve-module.ts'
import { isInside } from '../bundle/source-path.ts'
import { pathInside } from '../redaction/redact.ts'

const MOST_FILES = 50
const NEEDS_OWN_DOCUMENT = [
  /\b(?:matchMedia|innerWidth|innerHeight|visualViewport)\b/,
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
const RELATIVE_IMPORT = /\b(?:from|import)[\s(]*['"](\.\.?\/[^'"]+)['"]/g

export function readsViewport(workspaceRoot: string, file: string, source: string): boolean {
  const folder = path.posix.join('/', pathInside(workspaceRoot, file) ?? '', '..')
  // Addresses start from the screen's folder in a document of its own, and from the project's root on a page.
  const namesNeighbour = (text: string) =>
    [...text.matchAll(NEIGHBOUR)].some(
      ([, address]) =>
        (isBinaryAsset(address!) || address!.endsWith('.json')) &&
        path.posix.join(folder, address!) !== path.posix.join('/', address!),
    )
  const seen = new Set([file])
  for (const visited of seen) {
    const text = visited === file ? source : readOrNothing(visited)
    if (NEEDS_OWN_DOCUMENT.some(sign => sign.test(text))) return true
    if (!isStylesheet(visited) && namesNeighbour(text)) return true
    for (const [, specifier] of text.matchAll(RELATIVE_IMPORT)) {
      const imported = resolveCandidate(path.resolve(path.dirname(visited), specifier!))
      const follow = imported && isInside(workspaceRoot, imported) && !isBinaryAsset(imported)
      if (follow && seen.size < MOST_FILES) seen.add(imported)
    }
  }
  return false
}

function readOrNothing(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
