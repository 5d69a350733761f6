import { readdirSync } from 'node:fs'
import { join, posix } from 'node:path'
import { entryAt } from '../files/durable.ts'
import { byName } from '../tree/scan.ts'
import { idStem } from './names.ts'

const SCREEN_EXTENSIONS = ['.jsx', '.tsx', '.html']

/** The generated screens: files directly inside `screens/`. */
export function separatedScreenPaths(workspaceRoot: string): string[] {
  const folder = join(workspaceRoot, 'screens')
  const isLink = (path: string) => {
    const entry = entryAt(path)
    if (entry?.isSymbolicLink()) throw new Error('Workspace screen symlinks are not allowed')
    return entry
  }
  if (!isLink(folder)?.isDirectory()) return []
  return readdirSync(folder)
    .sort()
    .filter(name => SCREEN_EXTENSIONS.includes(posix.extname(name).toLowerCase()))
    .filter(name => isLink(join(folder, name))?.isFile())
    .map(name => `screens/${name}`)
}

/** Whole pages of an imported design: HTML files at the root of the tree. */
export const topLevelPages = (workspaceRoot: string): string[] =>
  readdirSync(workspaceRoot, { withFileTypes: true })
    .filter(entry => entry.isFile() && /^[^.].*\.html?$/i.test(entry.name))
    .map(entry => entry.name)
    .sort(byName)

/** One screen written under several names, such as Checkout.tsx and CheckoutScreen.tsx, is shown once. */
export function canonicalSemanticScreens(paths: readonly string[], explicit: ReadonlySet<string>): string[] {
  const chosen = new Map<string, string>()
  const isCanonical = (path: string, key: string) => idStem(path) === key
  for (const path of paths) {
    const key = explicit.has(path) ? path : idStem(path).replace(/-(?:screen|page|view)$/, '')
    const holder = chosen.get(key)
    const better =
      holder === undefined ||
      (isCanonical(path, key) === isCanonical(holder, key) ? path < holder : isCanonical(path, key))
    if (better) chosen.set(key, path)
  }
  return [...chosen.values()]
}
