/*
 * Builds throwaway projects on disk for tests. A project is made in layers: a temporary folder
 * becomes the root of a store, the store creates one set, and starting files go into that set's
 * workspace tree. The returned helpers close over the same store, id and tree, so a write through
 * one is seen by the next read, listing or commit.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { onTestFinished } from 'vitest'
import { type CommitInput, commitWorkspace } from '../checkpoints/commit.ts'
import { WorkspaceStore } from '../store/workspace-store.ts'

/** A folder that goes when the test ends. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'studio-'))
  // The hook belongs to the running test, so this has to be called from inside one, not while a
  // module loads.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

export function writeFiles(root: string, files: Record<string, string | Uint8Array>): void {
  for (const [path, contents] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), contents)
  }
}

/**
 * `more` is spread last and wins, but nothing is derived from it: `screen('Home', { name: 'Start'
 * })` keeps the id `screen-home` and the path `screens/Home.tsx`.
 */
export const screen = (name: string, more: Partial<WorkspaceScreen> = {}): WorkspaceScreen => ({
  id: `screen-${name.toLowerCase()}`,
  name,
  sourcePath: `screens/${name}.tsx`,
  x: 0,
  y: 0,
  width: 390,
  height: 844,
  ...more,
})

/** One project in a store of its own. */
export function newProject(files: Record<string, string | Uint8Array> = {}) {
  const store = new WorkspaceStore(temporaryFolder())
  const { id } = store.createSet('Shop')
  const tree = store.workspacePath(id)
  writeFiles(tree, files)
  return {
    store,
    id,
    tree,
    write: (files: Record<string, string | Uint8Array>) => writeFiles(tree, files),
    read: (path: string) => readFileSync(join(tree, path), 'utf8'),
    // Lists files only, so an empty folder leaves no trace; the extra 1 in the slice drops the
    // separator after the tree's path.
    files: () =>
      (
        readdirSync(tree, { recursive: true, withFileTypes: true }) as {
          name: string
          parentPath: string
          isFile(): boolean
        }[]
      )
        .filter(entry => entry.isFile())
        .map(entry => join(entry.parentPath, entry.name).slice(tree.length + 1))
        .sort(),
    /** Every screen's document is its name, unless given. */
    commit: (screens: readonly WorkspaceScreen[] = [], input: Partial<CommitInput> = {}) =>
      commitWorkspace(store, id, {
        instruction: 'Design a shop',
        receipt: 'Done',
        reviewStatus: 'passed',
        screens,
        projectionDocuments: Object.fromEntries(screens.map(({ id, name }) => [id, name])),
        ...input,
      }),
  }
}
