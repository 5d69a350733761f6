// A design as files and screens: how it was handed off, or as a project holds it; and projects that are made from it.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { WorkspacePage } from '@shared/studio/page.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { checkpointDocumentsForScreens } from '../page-document/checkpoint-documents.ts'
import { commitWorkspace } from '../workspace/checkpoints/commit.ts'
import { headCheckpointOf, readAcceptedWorkspaceFiles } from '../workspace/checkpoints/reads.ts'
import { applyWorkspacePages } from '../workspace/pages/apply-pages.ts'
import { readWorkspacePages } from '../workspace/pages/page-manifest.ts'
import { isPlainPath } from '../workspace/store/contained-path.ts'
import type { WorkspaceSet } from '../workspace/store/records.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'

const SCREEN_GAP = 80

export interface PreviousHandoff {
  projectId: string
  checkpoint: number
  files: Record<string, { sha256: string }>
  /** JSON text of every file's path and its bytes in Base64. */
  sourceBundle: string
  screens: Pick<WorkspaceScreen, 'id' | 'name' | 'sourcePath' | 'width' | 'height' | 'viewport'>[]
}

export interface Design extends Omit<PreviousHandoff, 'sourceBundle'> {
  read(): Iterable<[path: string, bytes: Buffer]>
}

export const handedOff = ({ sourceBundle, ...handoff }: PreviousHandoff): Design => ({
  ...handoff,
  read: () => bundledFiles(sourceBundle),
})

/** What a project holds besides its draft; nothing where that is damaged, which keeps no other design from going on. */
export function acceptedDesign(store: WorkspaceStore, projectId: string): Design | undefined {
  try {
    const set = store.requireSet(projectId)
    const { files, n: checkpoint } = headCheckpointOf(store, set)!
    const accepted = readAcceptedWorkspaceFiles(store, projectId)
    return { projectId, checkpoint, screens: set.screens, files, read: () => accepted }
  } catch {
    return undefined
  }
}

/** Projects that hold exactly a design's files, the one that it comes from first. */
export function* holdersOf(
  store: WorkspaceStore,
  workspaceSlug: string,
  { files, projectId }: Design,
): Generator<WorkspaceSet, undefined> {
  const sets = store.listSets(workspaceSlug)
  const isOwn = ({ id }: WorkspaceSet) => id === projectId
  for (const set of [...sets.filter(isOwn), ...sets.filter(set => !isOwn(set))]) {
    const held = filesOf(store, set)
    if (held && sameFiles(held, files) && acceptedDesign(store, set.id)) yield set
  }
}

/** Only as they were recorded: to read them all would take long. */
function filesOf(store: WorkspaceStore, set: WorkspaceSet): Design['files'] | undefined {
  try {
    return headCheckpointOf(store, set)?.files
  } catch {
    return undefined
  }
}

function sameFiles(held: Design['files'], wanted: Design['files']): boolean {
  const paths = Object.keys(wanted)
  return (
    Object.keys(held).length === paths.length &&
    paths.every(path => Object.hasOwn(held, path) && held[path]!.sha256 === wanted[path]!.sha256)
  )
}

const rebuilding = new Map<string, Promise<string>>()

/** Whoever asks for the same design meanwhile gets the same project. */
export function rebuildOnce(...wanted: Parameters<typeof rebuild>): Promise<string> {
  const [{ root }, workspaceSlug, , { checkpoint, projectId }] = wanted
  const key = JSON.stringify([root, workspaceSlug, projectId, checkpoint])
  const rebuilt = rebuilding.get(key) ?? rebuild(...wanted).finally(() => rebuilding.delete(key))
  rebuilding.set(key, rebuilt)
  return rebuilt
}

function bundledFiles(sourceBundle: string): [path: string, bytes: Buffer][] {
  const files = Object.entries(JSON.parse(sourceBundle) as Record<string, string>)
  for (const [path] of files)
    if (!isPlainPath(path) || path.includes('\0'))
      throw new Error(`Handoff source path is outside the workspace: ${path}`)
  return files.map(([path, content]) => [path, Buffer.from(content, 'base64')])
}

/** In a row, and on the named pages that the design's own files give them. */
function placeScreens(
  screens: PreviousHandoff['screens'],
  pages: readonly WorkspacePage[],
): WorkspaceScreen[] {
  let x = 0
  const row = screens.map((screen): WorkspaceScreen => {
    const left = x
    x += screen.width + SCREEN_GAP
    return { ...screen, x: left, y: 0 }
  })
  // Pages of a draft that the founder kept may name screens that nobody has drawn yet.
  const drawn = new Set(screens.map(({ sourcePath }) => sourcePath))
  const shown = pages.map(page => ({ ...page, screens: page.screens.filter(source => drawn.has(source)) }))
  // A page knows a screen's window, not how tall the screen was measured.
  const heights = new Map(screens.map(({ id, height }) => [id, height]))
  return applyWorkspacePages(row, shown).map(screen => ({ ...screen, height: heights.get(screen.id)! }))
}

async function rebuild(
  store: WorkspaceStore,
  workspaceSlug: string,
  title: string,
  { projectId, checkpoint, screens, read }: Design,
): Promise<string> {
  const files = read()
  return store.createFilledSet(title, workspaceSlug, { handoff: { projectId, checkpoint } }, async id => {
    for (const [path, bytes] of files) {
      const file = store.linkSafePath(id, 'workspace', ...path.split('/'))
      mkdirSync(dirname(file), { recursive: true })
      writeFileSync(file, bytes, { flag: 'wx' })
    }
    const placed = placeScreens(screens, readWorkspacePages(store.workspacePath(id)))
    const documents = await checkpointDocumentsForScreens({
      workspaceRoot: store.workspacePath(id),
      projectId: id,
      screens: placed,
    })
    commitWorkspace(store, id, {
      instruction: `Rebuilt from design handoff ${projectId}, checkpoint ${checkpoint}`,
      receipt: JSON.stringify({ schemaVersion: 1, kind: 'handoff-rebuild', projectId, checkpoint }),
      reviewStatus: 'unreviewed',
      screens: placed,
      ...documents,
    })
    return id
  })
}
