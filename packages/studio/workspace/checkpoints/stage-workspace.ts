import { linkSync, mkdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { CANVAS_STATE_FILE } from '../canvases/canvas-state.ts'
import { entryAt, writeFlushed } from '../files/durable.ts'
import { knownHashOfLinked, readHashed } from '../files/hashed.ts'
import { readBlob } from './blobs.ts'
import { type BlobReference, type BlobReferences, pathInside } from './record.ts'

/**
 * Builds a checkpoint's working tree beside the current one. Files that the current tree already holds are linked
 * instead of written: most restores change a few files among many. The current tree goes once the new one stands.
 */
export function stageWorkspace(stage: string, workspace: string, blobs: string, files: BlobReferences): void {
  const isOwnFolder = ownFolders(workspace)
  const reusable = new Set(
    Object.entries(files)
      .filter(([path, reference]) => {
        const current = pathInside(workspace, path)
        return isOwnFolder(dirname(current)) && holds(current, reference)
      })
      .map(([path]) => path),
  )
  mkdirSync(stage)
  const folders = new Set([stage])
  writeFlushed(add => {
    for (const [path, reference] of Object.entries(files)) {
      const target = pathInside(stage, path)
      if (!folders.has(dirname(target))) {
        mkdirSync(dirname(target), { recursive: true })
        folders.add(dirname(target))
      }
      if (reusable.has(path)) linkSync(pathInside(workspace, path), target)
      else add(target, readBlob(blobs, reference))
    }
    keepCanvasState(workspace, stage, add)
  })
}

/** A folder reached through a link is somebody else's, and so are the files in it. */
function ownFolders(workspace: string): (folder: string) => boolean {
  const known = new Map<string, boolean>()
  const isOwn = (folder: string): boolean => {
    const found = known.get(folder)
    if (found !== undefined) return found
    const own = Boolean(entryAt(folder)?.isDirectory()) && (folder === workspace || isOwn(dirname(folder)))
    known.set(folder, own)
    return own
  }
  return isOwn
}

function holds(path: string, reference: BlobReference): boolean {
  const entry = entryAt(path)
  if (!entry?.isFile() || entry.nlink > 1 || entry.size !== reference.bytes) return false
  return (knownHashOfLinked(path, entry) ?? readHashed(path).sha256) === reference.sha256
}

/** The saved arrangement of an imported canvas belongs to the project, though no checkpoint records it. */
function keepCanvasState(
  workspace: string,
  stage: string,
  add: (path: string, contents: Buffer) => void,
): void {
  const state = join(workspace, CANVAS_STATE_FILE)
  const kept = join(stage, CANVAS_STATE_FILE)
  if (entryAt(state)?.isFile() && !entryAt(kept)) add(kept, readFileSync(state))
}
