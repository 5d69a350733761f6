/*
 * Sorts files by extension: which can be an entry, which count as binary assets, which esbuild
 * loader reads them and which size limit applies. The lists build on one another, so a new font
 * extension also becomes a binary asset and an extension tried for imports.
 */
import path from 'node:path'
import type { Loader } from 'esbuild'

export const MAX_FILE_BYTES = 10 * 1024 * 1024
export const MAX_BINARY_FILE_BYTES = 32 * 1024 * 1024
export const MAX_GRAPH_FILES = 500
export const MAX_GRAPH_BYTES = 50 * 1024 * 1024

const FONTS = ['.woff', '.woff2', '.ttf', '.otf']
const BINARY_ASSETS = [
  ...['.png', '.jpg', '.jpeg', '.gif', '.webp', '.svg'],
  ...FONTS,
  ...['.mp4', '.webm', '.mp3', '.wav', '.ogg'],
]
const SCRIPTS = ['.js', '.jsx', '.ts', '.tsx']

/** What an import without an extension may mean, in the order of trial. */
export const MODULE_EXTENSIONS = [...SCRIPTS, '.json', '.css', '.mjs', '.cjs', ...BINARY_ASSETS]

const LOADERS: Record<string, Loader> = {
  '.tsx': 'tsx',
  '.ts': 'ts',
  '.jsx': 'jsx',
  '.json': 'json',
  '.css': 'css',
}

/**
 * Only the last part counts, in lower case: Logo.PNG gives .png and card.module.css gives .css.
 */
const extension = (file: string) => path.extname(file).toLowerCase()

export const isScriptEntry = (file: string) => SCRIPTS.includes(extension(file))
export const isHtmlEntry = (file: string) => ['.html', '.htm'].includes(extension(file))
export const isBinaryAsset = (file: string) => BINARY_ASSETS.includes(extension(file))
export const isInlineFont = (file: string) => FONTS.includes(extension(file))
export const isStylesheet = (file: string) => extension(file) === '.css'
export const isComponentModule = (file: string) => ['.tsx', '.jsx'].includes(extension(file))

export function loaderFor(file: string): Loader {
  if (isBinaryAsset(file)) return 'dataurl'
  // Class names of a CSS module are read through its import.
  if (/\.module\.css$/i.test(file)) return 'local-css'
  // Extensions without an entry in the table, such as .mjs, are read as plain JavaScript.
  return LOADERS[extension(file)] ?? 'js'
}

/**
 * An .svg is in the asset list, so it gets the 32 MiB limit although it is text.
 */
export const byteLimit = (file: string) => (isBinaryAsset(file) ? MAX_BINARY_FILE_BYTES : MAX_FILE_BYTES)
export const inMiB = (bytes: number) => bytes / (1024 * 1024)
