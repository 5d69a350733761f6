// What a theme is read from in a project that brought its own look.
import { type Dirent, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { entryAt } from '../workspace/files/durable.ts'
import { FONTS_FILE } from './web-fonts.ts'

export interface ThemeFile {
  /** Relative to the working tree, with "/". */
  rel: string
  content: string
}

const LARGEST_FILE = 512 * 1024
const MOST_FILES = 60

const entriesOf = (folder: string): Dirent[] =>
  entryAt(folder)?.isDirectory() ? readdirSync(folder, { withFileTypes: true }) : []

/** File names directly in a folder; a link is none of them. */
const filesIn = (root: string, folder: string, wanted: RegExp): string[] =>
  entriesOf(join(root, folder))
    .filter(entry => entry.isFile() && wanted.test(entry.name))
    .map(entry => (folder ? `${folder}/${entry.name}` : entry.name))

/** Depth first, in directory order. */
function* filesBelow(root: string, folder: string, wanted: RegExp): Generator<string> {
  for (const entry of entriesOf(join(root, folder))) {
    const path = `${folder}/${entry.name}`
    if (entry.isDirectory()) yield* filesBelow(root, path, wanted)
    else if (entry.isFile() && wanted.test(entry.name)) yield path
  }
}

function readThemeFiles(root: string, paths: Iterable<string>): ThemeFile[] {
  const files: ThemeFile[] = []
  const seen = new Set<string>()
  for (const rel of paths) {
    if (files.length === MOST_FILES) break
    const entry = entryAt(join(root, rel))
    if (seen.has(rel) || !entry?.isFile() || entry.size > LARGEST_FILE) continue
    seen.add(rel)
    files.push({ rel, content: readFileSync(join(root, rel), 'utf8') })
  }
  return files
}

export function importedThemeSourceFiles(workspaceRoot: string): ThemeFile[] {
  const files = readThemeFiles(
    workspaceRoot,
    (function* () {
      yield* filesIn(workspaceRoot, '', /\.css$/)
      yield FONTS_FILE
      yield* filesBelow(workspaceRoot, '_imported/src', /\.(?:jsx?|tsx)$/i)
    })(),
  )
  // Typefaces tell no colours: a theme read from them alone would be invented.
  return files.some(({ rel }) => rel !== FONTS_FILE) ? files : []
}

/** For a project rebuilt from code. */
export const codeImportThemeFiles = (workspaceRoot: string): ThemeFile[] =>
  readThemeFiles(
    workspaceRoot,
    (function* () {
      yield* filesIn(workspaceRoot, '', /\.css$/)
      yield* filesBelow(workspaceRoot, 'lib', /\.css$/)
      yield* filesIn(workspaceRoot, 'lib', /\.tsx?$/)
      yield* filesBelow(workspaceRoot, 'lib/kit', /\.tsx?$/)
    })(),
  )
