// Finds what a page, script or stylesheet of an export refers to: a quoted or bracketed path with a known extension,
// wherever it stands. Only what is found is copied.
import { posix } from 'node:path'
import { type ExportFolder, isRemoteRef, normalizeRef } from './export-folder.ts'

const TEXT_REF_EXTENSIONS = ['.css', '.js', '.jsx', '.tsx', '.json']
const EXTENSIONS =
  'png|jpe?g|gif|webp|avif|svg|ico|woff2?|ttf|otf|eot|mp3|wav|ogg|m4a|mp4|webm|mov|css|jsx?|tsx|json'

const PATH_RUN = /[\w @().\-/]+/g
const FILE_END = new RegExp(`\\.(?:${EXTENSIONS})(?=\\)|$)`, 'gi')
const OPENS = '"\'`'
const CLOSES = '"\'`?#'

/** Reads the text once: a run of path characters holds no quote, so every path lies within one run. */
export function* referencesIn(text: string): Generator<string> {
  for (const { 0: run, index } of text.matchAll(PATH_RUN)) {
    const isQuoted = index > 0 && OPENS.includes(text[index - 1]!)
    const isClosed = CLOSES.includes(text[index + run.length] ?? ' ')
    let from = isQuoted ? 0 : run.indexOf('(') + 1
    if (!isQuoted && from === 0) continue
    for (const { 0: extension, index: at } of run.matchAll(FILE_END)) {
      const end = at + extension.length
      if (at <= from || (end === run.length && !isClosed)) continue
      yield normalizeRef(run.slice(innermostStart(run, from, end), end).trim())
      const next = run.indexOf('(', end)
      if (next < 0) break
      from = next + 1
    }
  }
}

/** In "x url(a.png" the path begins behind the bracket; in "a (1).png" it doesn't. */
function innermostStart(run: string, from: number, end: number): number {
  let closed = 0
  for (let at = end - 1; at >= from; at--) {
    if (run[at] === ')') closed++
    else if (run[at] === '(' && closed-- === 0) return at + 1
  }
  return from
}

/** Everything that is referred to, also by what is referred to, in the order of first reference. */
export class References {
  readonly #found = new Set<string>()

  constructor(private readonly folder: ExportFolder) {}

  note(text: string): void {
    for (const path of referencesIn(text)) {
      if (isRemoteRef(path) || path.startsWith('_imported/')) continue
      this.#found.add(path)
    }
  }

  /** Ends when no text is left that wasn't read; a set goes on with what is added meanwhile. */
  close(mostBytes: number): string[] {
    for (const path of this.#found) {
      const size = TEXT_REF_EXTENSIONS.includes(posix.extname(path).toLowerCase())
        ? this.folder.sizeOf(path)
        : undefined
      if (size !== undefined && size <= mostBytes) this.note(this.folder.read(path).toString('utf8'))
    }
    return [...this.#found]
  }
}
