import { readFileSync } from 'node:fs'
import path from 'node:path'
import { withoutQuery } from '../canvas-documents/studio-address.ts'
import { scanTags } from '../html/tags.ts'
import { LONGEST_PATH } from '../workspace/store/contained-path.ts'
import { isBinaryAsset, isHtmlEntry } from './module-kinds.ts'
import { resolveCandidate } from './resolve-module.ts'
import { isInside } from './source-path.ts'

const MOST_FILES = 50
const RELATIVE_IMPORT = /\b(?:from|import)[\s(]*['"](\.\.?\/[^'"]+)['"]/g

export interface SourceText {
  file: string
  text: string
}

/** A screen's own source and the project files that it draws in, as they are on the disk. */
export function* relatedSources(workspaceRoot: string, entry: string): Generator<SourceText> {
  const files = new Set([entry])
  for (const file of files) {
    const text = readOrNothing(file)
    yield { file, text }
    for (const address of isHtmlEntry(file) ? linkedFiles(text) : importedFiles(text)) {
      if (address.length > LONGEST_PATH) continue
      const from = address.startsWith('/') ? workspaceRoot : path.dirname(file)
      const found = fileAt(path.join(from, withoutQuery(address)))
      const follow = found && isInside(workspaceRoot, found) && !isBinaryAsset(found)
      if (follow && files.size < MOST_FILES) files.add(found)
    }
  }
}

const importedFiles = (text: string) => Array.from(text.matchAll(RELATIVE_IMPORT), ([, address]) => address!)

const linkedFiles = (html: string) =>
  [...scanTags(html)].flatMap(tag => tag.attribute(tag.name === 'link' ? 'href' : 'src') ?? [])

/** Nothing for a link, nor for an address that is no file name, such as a whole picture. */
function fileAt(place: string): string | undefined {
  try {
    return resolveCandidate(place)
  } catch {
    return undefined
  }
}

function readOrNothing(file: string): string {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
