// The icon package has well over a thousand modules. A build gets a small module instead, with exactly the icons that
// the project's sources name.
import { lstatSync, readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { FileMemory } from '../workspace/files/file-memory.ts'
import { SOURCELESS_FOLDERS } from '../workspace/tree/snapshot.ts'

const NAMESPACE_IMPORT = /\bimport\s+(?:type\s+)?\*\s*as\s+[\w$]+\s+from\s*['"]lucide-react['"]/
const NAMED_IMPORT =
  /\b(?:import|export)\s+(?:type\s+)?(?:[\w$]+\s*,\s*)?\{([^{}]{0,20000})\}\s*from\s*['"]lucide-react['"]/g
const REEXPORT_LINE = /^export\s*\{([^}]*)\}\s*from\s*(['"][^'"]+['"]);?[ \t]*$/gm
const SOURCE_FILE = /\.(?:tsx?|jsx?|mjs)$/i

let exportLines: Map<string, string> | undefined

export const iconPackageEntry = (packageRoot: string) => path.join(packageRoot, 'dist/esm/lucide-react.mjs')

export function iconModule(workspaceRoot: string, packageRoot: string): string {
  exportLines ??= readExportLines(iconPackageEntry(packageRoot))
  // A module without a single export would answer undefined for any name.
  const lines = ['export {};']
  for (const name of namedIcons(workspaceRoot)) {
    const line = exportLines.get(name)
    if (line) lines.push(line)
  }
  return lines.join('\n')
}

/** Exported name to the line that re-exports it alone. */
function readExportLines(packageEntry: string): Map<string, string> {
  const lines = new Map<string, string>()
  for (const [, names, from] of readFileSync(packageEntry, 'utf8').matchAll(REEXPORT_LINE)) {
    for (const entry of names!.split(',')) {
      const [name, , alias] = entry.trim().split(/\s+/)
      if (name) lines.set(alias ?? name, `export { ${name} as ${alias ?? name} } from ${from};`)
    }
  }
  return lines
}

function namedIcons(workspaceRoot: string): Set<string> {
  const names = new Set<string>()
  for (const file of sourceFiles(workspaceRoot)) {
    const named = iconsOf(file)
    if (named === 'all') throw new Error('Import icons from lucide-react by name, not as a namespace')
    for (const name of named) names.add(name)
  }
  return names
}

/** A project's many screens are built one after another, so most of its files were read a moment ago. */
const remembered = new FileMemory<string[] | 'all'>(5_000)

function iconsOf(file: string): string[] | 'all' {
  const entry = lstatSync(file)
  const known = remembered.recall(file, entry)
  if (known) return known
  const readAt = Date.now()
  const icons = importedIcons(readFileSync(file, 'utf8'))
  remembered.keep(file, entry, readAt, icons)
  return icons
}

function importedIcons(source: string): string[] | 'all' {
  if (!source.includes('lucide-react')) return []
  if (NAMESPACE_IMPORT.test(source)) return 'all'
  return [...source.matchAll(NAMED_IMPORT)].flatMap(([, list]) =>
    list!
      .replace(/\/\*[\s\S]*?(?:\*\/|$)|\/\/.*/g, '')
      .split(',')
      .flatMap(
        entry =>
          entry
            .trim()
            .replace(/^type\s+/, '')
            .split(/\s/)[0] || [],
      ),
  )
}

function* sourceFiles(folder: string): Generator<string> {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const place = path.join(folder, entry.name)
    if (entry.isDirectory() && !SOURCELESS_FOLDERS.has(entry.name)) yield* sourceFiles(place)
    else if (entry.isFile() && SOURCE_FILE.test(entry.name)) yield place
  }
}
