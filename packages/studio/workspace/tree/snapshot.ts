import { type Dirent, lstatSync, readdirSync } from 'node:fs'
import { join } from 'node:path'

/** Host-written context; design authors never write there. */
export const PROTECTED_ROOTS: readonly string[] = ['.quorvane', 'references']

/** Holds nothing that a screen is built from. */
export const SOURCELESS_FOLDERS: ReadonlySet<string> = new Set([...PROTECTED_ROOTS, 'node_modules'])

const isIgnored = (name: string): boolean =>
  name.startsWith('.') ||
  name === 'node_modules' ||
  name === 'projections' ||
  name.endsWith('.tmp') ||
  name.includes('.tmp-')

/** Size and time of every file by its path; an author's changes are learnt by comparing two. */
export type WorkspaceSnapshot = Map<string, string>

/** Never fails: what can't be listed or vanishes meanwhile is left out. */
export function snapshotWorkspace(root: string, scope: 'protected' | 'editable'): WorkspaceSnapshot {
  const snapshot: WorkspaceSnapshot = new Map()
  const walk = (folder: string) => {
    for (const entry of list(join(root, folder))) {
      if (!folder && PROTECTED_ROOTS.includes(entry.name) !== (scope === 'protected')) continue
      if (scope === 'editable' && isIgnored(entry.name)) continue
      const path = folder ? `${folder}/${entry.name}` : entry.name
      if (entry.isSymbolicLink()) snapshot.set(path, 'symlink')
      else if (entry.isDirectory()) walk(path)
      else if (entry.isFile()) {
        const signature = signatureOf(join(root, path))
        if (signature) snapshot.set(path, signature)
      }
    }
  }
  walk('')
  return snapshot
}

function list(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

function signatureOf(path: string): string | undefined {
  try {
    const { size, mtimeMs } = lstatSync(path)
    return `${size}:${mtimeMs}`
  } catch {
    return undefined
  }
}

export function changedPathsBetween(before: WorkspaceSnapshot, after: WorkspaceSnapshot): string[] {
  const changed = [...after]
    .filter(([path, signature]) => before.get(path) !== signature)
    .map(([path]) => path)
  const removed = [...before.keys()].filter(path => !after.has(path))
  return [...changed, ...removed].sort()
}

export const sameSnapshot = (a: WorkspaceSnapshot, b: WorkspaceSnapshot): boolean =>
  a.size === b.size && changedPathsBetween(a, b).length === 0
