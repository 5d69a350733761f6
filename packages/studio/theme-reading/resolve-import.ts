// Finds the file that a relative import names, the way style and script tools do. Two possible files are a fault to
// tell, not a choice to make: the wrong one would colour every screen.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, parse, relative, resolve, sep } from 'node:path'
import { isWithin } from '../workspace/files/confinement.ts'
import { entryAt } from '../workspace/files/durable.ts'
import { IMPORT_EXTENSIONS, scriptSpecifiers } from './specifiers.ts'

export interface ResolvedImport {
  absolutePath: string
  relativePath: string
}

/** Files of a folder with exactly this name before an import extension. */
function named(folder: string, stem: string): string[] {
  if (!entryAt(folder)?.isDirectory()) return []
  return readdirSync(folder, { withFileTypes: true })
    .filter(entry => {
      const { name, ext } = parse(entry.name)
      return entry.isFile() && name === stem && IMPORT_EXTENSIONS.includes(ext.toLowerCase())
    })
    .map(entry => join(folder, entry.name))
    .sort((a, b) => a.localeCompare(b, 'en'))
}

function candidates(base: string): string[] {
  const { dir, base: file, name, ext } = parse(base)
  if (ext === '')
    return [
      ...named(dir, file),
      ...named(dir, `_${file}`),
      ...named(base, 'index'),
      ...IMPORT_EXTENSIONS.flatMap(extension => [base + extension, join(base, `index${extension}`)]),
      join(dir, `_${file}.scss`),
      join(base, '_index.scss'),
    ]
  if (ext === '.scss') return [...named(dir, name), ...named(dir, `_${name}`), join(dir, `_${file}`), base]
  return [...named(dir, name), base]
}

/** A component and its stylesheet often share their name. It imports that, so both are read whichever was meant. */
function bringsAlong(path: string, others: string[]): boolean {
  if (!/\.[jt]sx?$/i.test(path) || !entryAt(path)?.isFile()) return false
  const imported = scriptSpecifiers(readFileSync(path, 'utf8'), path).map(name =>
    resolve(dirname(path), name),
  )
  return others.every(other => other === path || imported.includes(other))
}

export function resolveRelativeImport(root: string, importer: string, specifier: string): ResolvedImport {
  const base = resolve(root, dirname(importer), specifier)
  if (!isWithin(root, base)) throw new Error(`${importer} import ${specifier} escapes the repository`)
  const found = new Map<string, string>()
  // A file that is named in full leaves no doubt, whatever lies beside it.
  const isNamedInFull = parse(base).ext !== '' && entryAt(base)?.isFile()
  for (const candidate of isNamedInFull ? [base] : candidates(base)) {
    const entry = entryAt(candidate)
    if (!entry || entry.isDirectory()) continue
    const identity = `${entry.dev}:${entry.ino}`
    if (!found.has(identity)) found.set(identity, candidate)
  }
  const paths = [...found.values()]
  const absolutePath = paths.length > 1 ? paths.find(path => bringsAlong(path, paths)) : paths[0]
  if (!paths.length) throw new Error(`${importer} could not resolve relative import ${specifier}`)
  if (!absolutePath) throw new Error(`Ambiguous relative import ${specifier} from ${importer}`)
  return { absolutePath, relativePath: relative(root, absolutePath).split(sep).join('/') }
}
