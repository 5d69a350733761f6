// Screens of one page share a document. One that asks the window or the document about itself would be answered for
// the whole page, so it gets a frame.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { isBinaryAsset } from '../bundle/module-kinds.ts'
import { resolveCandidate } from '../bundle/resolve-module.ts'
import { isInside } from '../bundle/source-path.ts'

const MOST_FILES = 50
const ASKS_WINDOW = /\b(?:matchMedia|innerWidth|innerHeight|visualViewport)\b/
const ASKS_DOCUMENT = /\bdocument\s*\.\s*(?:body|documentElement|getElement\w+|querySelector\w*)\b/
// Its class names are made for one stylesheet of the whole document.
const CSS_MODULE = /\.module\.css['"]/
const MEDIA_SIZE = /@media[^{]*(?:width|height)/
const NEEDS_OWN_DOCUMENT = [ASKS_WINDOW, ASKS_DOCUMENT, CSS_MODULE, MEDIA_SIZE]
const RELATIVE_IMPORT = /\b(?:from|import)\s*\(?\s*['"](\.\.?\/[^'"]+)['"]/g

export function readsViewport(workspaceRoot: string, file: string, source: string): boolean {
  const seen = new Set([file])
  for (const visited of seen) {
    const text = visited === file ? source : readOrNothing(visited)
    if (NEEDS_OWN_DOCUMENT.some(sign => sign.test(text))) return true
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
