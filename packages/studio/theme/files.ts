// The stored theme is a pair of files that only count together. A write moves them one by one, so at any moment, and
// after any failure, the old or the new pair must still be found whole, wherever its two files stand.
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { z } from 'zod'
import { quietly } from '../workspace/files/durable.ts'
import { jsonText } from '../workspace/files/json.ts'
import { safeFilesystem } from '../workspace/files/safe-filesystem.ts'
import { themeRevision } from './revision.ts'

const storedMetadata = z.looseObject({
  revision: z.string(),
  // Whatever stands here counts for the revision; whether it is a font face is asked when the theme is served.
  fontFaces: z.array(z.any()),
})

/** A pair that belongs together; not yet known to be servable. */
export interface StoredTheme {
  css: string
  metadata: z.infer<typeof storedMetadata>
}

interface Move {
  from: string
  to: string
}
type Place = '' | '.next' | '.previous' | '.stock'
const FILES = ['theme.css', 'theme.json'] as const
const MARKER = 'theme.css.transaction.json'

// Where the pair of an interrupted write may stand, the new one first. Files move stylesheet first, so a mixed row is
// a pair caught between its two moves.
const ARRANGEMENTS: [css: Place, metadata: Place][] = [
  ['.next', '.next'],
  ['', '.next'],
  ['', ''],
  ['.previous', ''],
  ['', '.previous'],
  ['.previous', '.previous'],
]
const OLD_ARRANGEMENTS = ARRANGEMENTS.slice(2)

function belongsTogether(css: string, metadata: unknown): metadata is StoredTheme['metadata'] {
  const parsed = storedMetadata.safeParse(metadata)
  return parsed.success && themeRevision(css, parsed.data.fontFaces) === parsed.data.revision
}

/** Replaces one file of the studio's folder. */
export function writeStudioFile(root: string, name: string, text: string, label: string): void {
  const bytes = Buffer.from(text)
  safeFilesystem.atomicWrite({ root, path: join(root, name), bytes, maxBytes: bytes.length, label })
}

export class ThemeFiles {
  readonly #root: string
  constructor(root: string) {
    this.#root = root
  }

  #path(file: string, place: Place = '') {
    return join(this.#root, file + place)
  }

  #remove(place: Place) {
    for (const file of FILES) rmSync(this.#path(file, place), { force: true })
  }

  /** The moves made, for whoever has to take them back. */
  #move(from: Place, to: Place, moves: Move[] = []) {
    for (const file of FILES) {
      const move = { from: this.#path(file, from), to: this.#path(file, to) }
      if (!existsSync(move.from)) continue
      renameSync(move.from, move.to)
      moves.push(move)
    }
  }

  #readPair([cssPlace, metadataPlace]: [Place, Place]): StoredTheme | null {
    try {
      const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
      const css = decoder.decode(readFileSync(this.#path(FILES[0], cssPlace)))
      const metadata: unknown = JSON.parse(readFileSync(this.#path(FILES[1], metadataPlace), 'utf8'))
      return belongsTogether(css, metadata) ? { css, metadata } : null
    } catch {
      return null
    }
  }

  #find(arrangements: [Place, Place][]) {
    for (const arrangement of arrangements) {
      const theme = this.#readPair(arrangement)
      if (theme) return { theme, arrangement }
    }
    return null
  }

  /** Ends an interrupted write. Each move replaces its target, so the pair stays whole if this is interrupted too. */
  #settle(found: { arrangement: [Place, Place] }) {
    for (const [index, place] of found.arrangement.entries())
      if (place) renameSync(this.#path(FILES[index]!, place), this.#path(FILES[index]!))
    this.#remove('.next')
    this.#remove('.previous')
    rmSync(this.#path(MARKER), { force: true })
  }

  read(): StoredTheme | null {
    if (!existsSync(this.#path(MARKER))) return this.#readPair(['', ''])
    const found = this.#find(ARRANGEMENTS)
    if (!found) return null
    quietly(() => this.#settle(found))
    return found.theme
  }

  #write(name: string, text: string) {
    writeStudioFile(this.#root, name, text, 'Theme file')
  }

  write(css: string, metadata: unknown) {
    if (!belongsTogether(css, metadata))
      throw new Error('Theme stylesheet and metadata revision do not match')
    mkdirSync(this.#root, { recursive: true })
    const interrupted = existsSync(this.#path(MARKER)) && this.#find(ARRANGEMENTS)
    if (interrupted) this.#settle(interrupted)

    const hadTheme = this.#readPair(['', '']) !== null
    const moves: Move[] = []
    try {
      this.#remove('.next')
      this.#remove('.previous')
      this.#write('theme.css.next', css)
      this.#write('theme.json.next', jsonText(metadata))
      this.#write(MARKER, `${JSON.stringify({ schemaVersion: 1, revision: metadata.revision })}\n`)
      this.#move('', '.previous', moves)
      this.#move('.next', '', moves)
      if (this.#readPair(['', ''])?.metadata.revision !== metadata.revision)
        throw new Error('Installed theme state failed verification')
    } catch (error) {
      this.#undo(moves, hadTheme)
      throw error
    }
    quietly(() => {
      this.#remove('.previous')
      rmSync(this.#path(MARKER), { force: true })
    })
  }

  /** The new pair goes only once the old one is known to be there. */
  #undo(moves: Move[], hadTheme: boolean) {
    for (const { from, to } of moves.reverse()) quietly(() => renameSync(to, from))
    if (hadTheme && !this.#find(OLD_ARRANGEMENTS)) return
    // A marker still has work to do while the old pair stands in two places.
    if (!hadTheme || this.#readPair(['', ''])) quietly(() => rmSync(this.#path(MARKER), { force: true }))
    quietly(() => this.#remove('.next'))
  }

  setAside() {
    this.#remove('.stock')
    this.#move('', '.stock')
  }
}
