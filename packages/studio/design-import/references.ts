// Finds what a page, script or stylesheet of an export refers to: a quoted or bracketed path with a known extension,
// wherever it stands. Only what is found is copied.
import { posix } from 'node:path'
import { replaceTags, scanTags } from '../html/tags.ts'
import { LONGEST_PATH } from '../workspace/store/contained-path.ts'
import { type ExportFolder, isRemoteRef, normalizeRef, placeInExport } from './export-folder.ts'

const TEXT_REF_EXTENSIONS = ['.css', '.js', '.mjs', '.jsx', '.tsx', '.json']
const EXTENSIONS =
  'png|jpe?g|gif|webp|avif|svg|ico|woff2?|ttf|otf|eot|mp3|wav|ogg|m4a|mp4|webm|mov|css|m?js|jsx|tsx|json'

const PATH_RUN = /[\p{L}\p{N}_ @().+~%\-/]+/gu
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
      const path = run.slice(innermostStart(run, from, end), end).trim()
      if (path.length <= LONGEST_PATH) yield normalizeRef(path)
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

const ADDRESSES = ['src', 'href', 'poster']
const ADDRESS_LISTS = ['srcset', 'imagesrcset']
const FILE_NAME = new RegExp(`\\.(?:${EXTENSIONS})$`, 'i')
const QUOTED_IN_STYLE = /(?:url\(\s*|@import\s+)(?:"([^"]*)"|'([^']*)')/gi

const pathOf = (address: string) => address.replace(/[?#].*$/s, '').trim()

/** Whoever knows where an address ends takes it whole: browsers name the files of a saved page by its title. */
function* fileAt(address: string): Generator<string> {
  const path = pathOf(address)
  if (path.length <= LONGEST_PATH && FILE_NAME.test(path)) yield normalizeRef(path)
}

function* addressesInStyle(css: string): Generator<string> {
  for (const [, double, single] of css.matchAll(QUOTED_IN_STYLE)) yield* fileAt(double ?? single!)
  yield* referencesIn(css.replace(QUOTED_IN_STYLE, ''))
}

/** Such as "small.png 1x". */
const sizesIn = (list: string | null) => list?.split(/,\s/).map(size => size.trim()) ?? []
const addressOf = (size: string) => size.replace(/\s.*$/s, '')

/** What a page's markup and styles ask for, also without quotes, or as one of several sizes of a picture. */
function* addressesIn(html: string): Generator<string> {
  for (const tag of scanTags(html)) {
    const single = ADDRESSES.flatMap(name => tag.attribute(name) ?? [])
    const lists = ADDRESS_LISTS.flatMap(name => sizesIn(tag.attribute(name)))
    for (const address of [...single, ...lists.map(addressOf)]) yield* fileAt(address)
    yield* addressesInStyle(tag.attribute('style') ?? '')
    if (tag.name === 'style') yield* addressesInStyle(html.slice(tag.end, tag.contentEnd))
  }
}

/** A browser saves one size of a picture, and would still prefer the others, which the page goes on naming. */
export function withoutUnsavedSizes(html: string, folder: ExportFolder): string {
  const isSaved = (address: string) =>
    address.startsWith('data:') || folder.sizeOf(placeInExport(pathOf(address))) !== undefined
  return replaceTags(html, tag => {
    const sizes = sizesIn(tag.attribute('srcset'))
    const saved = sizes.filter(size => isSaved(addressOf(size)))
    if (saved.length === sizes.length) return undefined
    const hasOther = tag.name === 'source' || isSaved(tag.attribute('src') ?? '')
    return hasOther ? tag.with('srcset', saved.join(', ')) : undefined
  })
}

/** In folders. Each costs a look at the whole path, which may have hundreds. */
const DEEPEST_BASE = 8

/** The folder that a build names before its own files, for the place that it is to have on its host: "app/" or nothing. */
export function baseOf(folder: ExportFolder, pages: readonly string[]): string {
  const counts = new Map<string, number>()
  for (const html of pages)
    for (const ref of addressesIn(html)) {
      const place = placeInExport(ref)
      if (!ref.startsWith('/') || isRemoteRef(ref) || folder.sizeOf(place) !== undefined) continue
      const segments = place.split('/')
      const own = segments
        .slice(0, DEEPEST_BASE + 1)
        .findIndex((_, at) => folder.sizeOf(segments.slice(at).join('/')) !== undefined)
      const base = segments.slice(0, Math.max(0, own)).join('/')
      if (base) counts.set(`${base}/`, (counts.get(`${base}/`) ?? 0) + 1)
    }
  return [...counts].sort(([, one], [, other]) => other - one)[0]?.[0] ?? ''
}

/** Everything that is referred to, also by what is referred to, in the order of first reference. */
export class References {
  readonly #found = new Set<string>()

  constructor(private readonly folder: ExportFolder) {}

  /** `file` is the text's place in the export; a script of the import itself has none. */
  note(text: string, file = ''): void {
    // What a page says, and the texts of scripts and data, name files for many reasons: they count where there is one.
    const isNeeded = file === '' || /\.css$/i.test(file)
    if (/\.html?$/i.test(file)) for (const ref of addressesIn(text)) this.#take(ref, file, true)
    for (const ref of referencesIn(text)) this.#take(ref, file, isNeeded)
  }

  #take(ref: string, file: string, isNeeded: boolean): void {
    if (isRemoteRef(ref)) return
    // A browser starts at the file that names another. But a script names files from its page as well, and design tools
    // from the export's top, wherever it stands.
    const places = [placeInExport(ref, file), placeInExport(ref)].filter(
      place => !place.startsWith('_imported/'),
    )
    const present = places.filter(place => this.folder.sizeOf(place) !== undefined)
    // The root of a host may hold more than the export.
    const missing = isNeeded && !ref.startsWith('/') ? places.slice(0, 1) : []
    for (const place of present.length ? present : missing) this.#found.add(place)
  }

  /** Ends when no text is left that wasn't read; a set goes on with what is added meanwhile. */
  close(mostBytes: number): string[] {
    for (const path of this.#found) {
      const size = TEXT_REF_EXTENSIONS.includes(posix.extname(path).toLowerCase())
        ? this.folder.sizeOf(path)
        : undefined
      if (size !== undefined && size <= mostBytes) this.note(this.folder.read(path).toString('utf8'), path)
    }
    return [...this.#found]
  }
}
