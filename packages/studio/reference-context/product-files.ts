// Brings the frozen source of the product up to date. What the product no longer has stays frozen, unless it stands
// in the way of what it has now or takes its room.
import { rmSync, statSync } from 'node:fs'
import { bundleWorkspaceEntry } from '../bundle/bundle-workspace-entry.ts'
import { canvasModeInput } from '../workspace/canvases/canvas-mode.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import type { Hashes } from './frozen-files.ts'
import { type FrozenFile, MAX_SOURCES } from './initiative-packet.ts'
import { folded, PRODUCT, put } from './reference-files.ts'
import { leftOutNote } from './reference-texts.ts'

export interface ProductPlan {
  removed: string[]
  written: FrozenFile[]
  /** The frozen files that are neither. */
  untouched: Hashes
  /** All frozen files afterwards, and the size of the product's among them. */
  hashes: Hashes
  bytes: number
  /** Tells the author what is left out. */
  notes: string[]
}

export async function planProduct(
  store: WorkspaceStore,
  projectId: string,
  frozen: Hashes,
  sources: readonly FrozenFile[],
): Promise<ProductPlan> {
  const claim = placesOnDisk()
  const current = sources.filter(({ path }) => claim(path))
  const given = new Set(current.map(({ path }) => path))
  const former = Object.keys(frozen).filter(path => path.startsWith(PRODUCT) && !given.has(path))
  const spare = former.filter(claim)

  const sizeOf = (path: string) => statSync(store.workspacePath(projectId, path)).size
  let bytes = current.reduce((sum, file) => sum + file.bytes.length, 0)
  for (const path of spare) bytes += sizeOf(path)
  const crowdedOut: string[] = []
  if (bytes > MAX_SOURCES) {
    // The oldest go first, and last those that a screen is built from.
    const used = await filesOfScreens(store, projectId)
    for (const path of spare.toSorted((a, b) => Number(used.has(a)) - Number(used.has(b)))) {
      if (bytes <= MAX_SOURCES) break
      crowdedOut.push(path)
      bytes -= sizeOf(path)
    }
  }

  const kept = new Set(spare)
  const removed = [...former.filter(path => !kept.has(path)), ...crowdedOut]
  // Removing "Button.tsx" may take "button.tsx" with it.
  const emptied = new Set(removed.map(folded))
  const written = current.filter(({ path, hash }) => frozen[path] !== hash || emptied.has(folded(path)))
  const touched = new Set([...removed, ...written.map(({ path }) => path)])
  const untouched = Object.fromEntries(Object.entries(frozen).filter(([path]) => !touched.has(path)))
  const hashes = { ...untouched, ...Object.fromEntries(written.map(({ path, hash }) => [path, hash])) }
  const twins = sources.map(({ path }) => path).filter(path => !given.has(path))
  const notes = [
    ...leftOutNote('earlier source that had to make room for the current one', crowdedOut),
    ...leftOutNote('since only the case tells their names from those of others', twins),
  ]
  return { removed, written, untouched, hashes, bytes, notes }
}

export function freezeProduct(
  store: WorkspaceStore,
  projectId: string,
  { removed, written }: ProductPlan,
): void {
  for (const path of removed) rmSync(store.workspacePath(projectId, path), { force: true })
  for (const { path, bytes } of written) put(store.workspacePath(projectId), path, bytes)
}

/** Answers whether a file can lie beside those before it on every disk: a hand-off travels to other devices. */
function placesOnDisk(): (path: string) => boolean {
  const files = new Set<string>()
  const folders = new Set<string>()
  return path => {
    const file = folded(path)
    const way = [...file.matchAll(/\//g)].map(({ index }) => file.slice(0, index))
    if (files.has(file) || folders.has(file) || way.some(folder => files.has(folder))) return false
    files.add(file)
    for (const folder of way) folders.add(folder)
    return true
  }
}

async function filesOfScreens(store: WorkspaceStore, projectId: string): Promise<Set<string>> {
  const workspaceRoot = store.workspacePath(projectId)
  const bundles = store.requireSet(projectId).screens.map(screen =>
    bundleWorkspaceEntry({ workspaceRoot, sourcePath: screen.sourcePath, ...canvasModeInput(screen) }).then(
      ({ inputPaths }) => inputPaths,
      () => [],
    ),
  )
  return new Set((await Promise.all(bundles)).flat())
}
