// Turns the fonts that a theme's files load into font faces whose bytes are known by their hash. The files themselves
// stay where they are until the founder applies the theme. One bad font costs a warning, never the theme.
import { readdirSync, realpathSync } from 'node:fs'
import { dirname, extname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import type { ThemeFontAsset } from '../theme/authority.ts'
import type { ThemeFontFace } from '../theme/font-face.ts'
import { isFontExtension } from '../theme/font-face.ts'
import type { ThemeProvenanceFile } from '../theme/metadata.ts'
import { isWithin } from '../workspace/files/confinement.ts'
import { entryAt } from '../workspace/files/durable.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { safeFilesystem } from '../workspace/files/safe-filesystem.ts'

const MAX_FONT_BYTES = 10 * 1024 ** 2
/**
 * A tree with exactly 1000 fonts passes; the next one throws.
 */
const MAX_FONT_FILES = 1000
/**
 * Counts whatever the walk meets, so folders and files that are no fonts use it up too. A skipped
 * folder counts once, for its own name.
 */
const MAX_FONT_ENTRIES = 10_000
/**
 * The root has depth 0, so a folder ten levels below it is still read and one at eleven throws.
 */
const MAX_DEPTH = 10

export interface FontDeclaration {
  family: string
  weight: string
  style: 'normal' | 'italic'
  /** The theme file that loads the font, below the repository. */
  file: string
  /** The font's path as that file writes it. */
  specifier: string
  /**
   * Serves only to place the declaration in a warning; it has no part in finding the font.
   */
  line: number
}

/**
 * The first three lists grow together: the same index in each speaks of the same font. A file that
 * serves two weights is therefore listed twice in `assets` and `files`.
 */
export interface FontResolution {
  fontFaces: ThemeFontFace[]
  assets: ThemeFontAsset[]
  files: ThemeProvenanceFile[]
  warnings: string[]
}

const slashed = (path: string) => path.split(sep).join('/')

/** Every font below the folder, in the order of the walk. */
export function fontFiles(root: string): string[] {
  const fonts: string[] = []
  // One count for the whole walk, not one for each folder.
  let seen = 0
  const walk = (folder: string, depth: number) => {
    if (depth > MAX_DEPTH) throw new Error(`Font inventory exceeds depth ${MAX_DEPTH}`)
    for (const name of namesIn(folder)) {
      if (++seen > MAX_FONT_ENTRIES) throw new Error(`Font inventory exceeds ${MAX_FONT_ENTRIES} entries`)
      const path = join(folder, name)
      const entry = entryAt(path)
      if (!entry) throw new Error('Font inventory entry could not be inspected')
      if (entry.isDirectory()) {
        if (name !== 'node_modules' && !name.startsWith('.')) walk(path, depth + 1)
      } else if (entry.isFile() && isFontExtension(extname(name).toLowerCase())) {
        if (fonts.length >= MAX_FONT_FILES)
          throw new Error(`Font inventory exceeds ${MAX_FONT_FILES} font files`)
        fonts.push(path)
      }
    }
  }
  walk(root, 0)
  return fonts
}

function namesIn(folder: string): string[] {
  try {
    // The fixed locale gives the same order on each file system, so the paths in an ambiguity
    // warning come in a stable order.
    return readdirSync(folder).sort((a, b) => a.localeCompare(b, 'en'))
  } catch (cause) {
    throw new Error('Font inventory could not read a directory', { cause })
  }
}

/** A declaration that yields no face, told after its own words. */
class FontFault extends Error {}

export function resolveFontAssets(input: {
  repositoryRoot: string
  declarations: readonly FontDeclaration[]
}): FontResolution {
  const resolution: FontResolution = { fontFaces: [], assets: [], files: [], warnings: [] }
  // Without declarations the repository isn't touched at all, not even to resolve its root.
  if (!input.declarations.length) return resolution
  const root = realpathSync(input.repositoryRoot)
  // The walk is costly, so it waits for the first alias that has no direct match, and its result
  // serves the later ones.
  let inventory: string[] | undefined

  // Tries the readings of a specifier from the strictest to the loosest: relative to the declaring
  // file, below the root, then, for `@` alone, by the ending of any font's path.
  function locate({ file, specifier: written }: FontDeclaration): string {
    const specifier = written.replaceAll('\\', '/')
    const outside = () => new FontFault('points outside the repository')
    if (isAbsolute(specifier) || specifier.startsWith('file:')) throw outside()
    // From `src/theme.css`, `./fonts/Brand.woff2` becomes `src/fonts/Brand.woff2` below the root.
    // Whether that exists and stays inside is left to `readFont`.
    if (/^\.\.?\//.test(specifier)) return resolve(root, dirname(file), specifier)
    const isAliased = specifier.startsWith('@')
    const direct = resolve(root, isAliased ? specifier.slice(1) : specifier)
    if (isWithin(root, direct) && entryAt(direct)) return direct
    if (isAliased) {
      const ending = `/${specifier.slice(1).replace(/^\/+/, '')}`
      inventory ??= fontFiles(root)
      const [found, ...others] = inventory.filter(font => slashed(font).endsWith(ending))
      if (others.length) {
        const paths = [found!, ...others].map(font => slashed(relative(root, font)))
        throw new FontFault(`is ambiguous: ${paths.join(', ')}`)
      }
      if (found) return found
    }
    throw specifier.split('/').includes('..') ? outside() : new FontFault('is unresolved')
  }

  for (const declaration of input.declarations) {
    const { family, weight, style } = declaration
    const label = `${declaration.file}:${declaration.line} ${declaration.specifier}`
    try {
      const { bytes, canonicalPath } = readFont(root, locate(declaration), label)
      const extension = extname(canonicalPath).toLowerCase()
      // Both checks look at the canonical path, the one that was really read, and not at what the
      // declaration wrote.
      if (!isWithin(root, canonicalPath)) throw new FontFault('points outside the repository')
      if (!isFontExtension(extension)) throw new FontFault('is not a supported font')
      const hash = sha256(bytes)
      const face: ThemeFontFace = { family, weight, style, assetSha256: hash, extension }
      // Two spellings of one path, or two files with equal bytes, make the same face when family,
      // weight and style agree. The first one stays, and the repeat gives no warning.
      if (resolution.fontFaces.some(known => isSameFace(known, face))) continue
      const path = relative(root, canonicalPath)
      resolution.fontFaces.push(face)
      // Built on the root as the caller spelled it, whereas `root` has its links resolved.
      resolution.assets.push({ sourcePath: join(input.repositoryRoot, path), sha256: hash, extension })
      resolution.files.push({ path: slashed(path), sha256: hash, bytes: bytes.length })
    } catch (cause) {
      // Only a `FontFault` becomes a warning. The limits of the font walk throw plain errors, so
      // they end the whole resolution.
      if (!(cause instanceof FontFault)) throw cause
      resolution.warnings.push(`${label} ${cause.message}`)
    }
  }
  return resolution
}

/**
 * Compares the bytes by their hash and ignores where the file lies.
 */
export const isSameFace = (one: ThemeFontFace, other: ThemeFontFace): boolean =>
  one.family === other.family &&
  one.weight === other.weight &&
  one.style === other.style &&
  one.assetSha256 === other.assetSha256 &&
  one.extension === other.extension

/** The words of the safe file layer, as the founder reads them. */
const FAULTS: readonly (readonly [RegExp, string])[] = [
  [/symlink/, 'resolves to a symlink'],
  [/not a regular file/, 'is not a regular file'],
  [/byte limit/, 'exceeds 10 MiB'],
  [/escapes/, 'points outside the repository'],
]

/**
 * Turns each failure of the read into a `FontFault`, so a font that can't be read costs its own
 * declaration and the loop goes on.
 */
function readFont(root: string, path: string, label: string) {
  try {
    return safeFilesystem.readFile({ root, path, maxBytes: MAX_FONT_BYTES, label })
  } catch (cause) {
    // The label may hold any of these words itself.
    const told = (cause as Error).message.replace(label, '')
    // The first pattern that matches decides; a message that fits none is told as unresolved.
    throw new FontFault(FAULTS.find(([words]) => words.test(told))?.[1] ?? 'is unresolved')
  }
}
