// The local project in which a design goes on: the one that still holds exactly what was handed off, or a new one that
// is rebuilt from the hand-off.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import type { WorkspacePage } from '@shared/studio/page.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { checkpointDocumentsForScreens } from '../page-document/checkpoint-documents.ts'
import { commitWorkspace } from '../workspace/checkpoints/commit.ts'
import { readAcceptedWorkspaceFiles } from '../workspace/checkpoints/reads.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { applyWorkspacePages } from '../workspace/pages/apply-pages.ts'
import { readWorkspacePages } from '../workspace/pages/page-manifest.ts'
import { isPlainPath } from '../workspace/store/contained-path.ts'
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

export function holdsHandoff(
  store: WorkspaceStore,
  projectId: string,
  files: PreviousHandoff['files'],
): boolean {
  if (!store.readSet(projectId)?.headCheckpoint) return false
  let accepted: ReturnType<typeof readAcceptedWorkspaceFiles>
  try {
    accepted = readAcceptedWorkspaceFiles(store, projectId)
  } catch {
    // A damaged project keeps no other design from going on.
    return false
  }
  const wanted = Object.entries(files)
  return (
    accepted.size === wanted.length &&
    wanted.every(([path, { sha256: hash }]) => {
      const bytes = accepted.get(path)
      return bytes !== undefined && sha256(bytes) === hash
    })
  )
}

/** Opens a design for the founder: the project that was made from it before, with all that was changed since. */
export async function openHandoff(
  store: WorkspaceStore,
  input: { workspaceSlug: string; title: string; previous: PreviousHandoff },
): Promise<string> {
  const { projectId, checkpoint } = input.previous
  const known = store
    .listSets(input.workspaceSlug)
    .find(
      ({ handoff, headCheckpoint }) =>
        headCheckpoint && handoff?.projectId === projectId && handoff.checkpoint === checkpoint,
    )
  return known?.id ?? ensureWorkingCopy(store, input)
}

interface WantedCopy {
  workspaceSlug: string
  title: string
  previous: PreviousHandoff | null
}

/**
 * The project for an initiative's request. What a failed try left there, this one's or the former one's, goes on,
 * unless it lacks screens that were handed off.
 */
export async function projectForJob(
  store: WorkspaceStore,
  { jobId, unfinishedJobId, ...wanted }: WantedCopy & { jobId: string; unfinishedJobId?: string | null },
): Promise<string> {
  const handedOff = wanted.previous?.screens ?? []
  const projects = store
    .listSets(wanted.workspaceSlug)
    .filter(({ screens }) => handedOff.every(({ id }) => screens.some(screen => screen.id === id)))
  const tries = [jobId, unfinishedJobId]
  const [begun] = tries.flatMap(one => projects.filter(({ designJob }) => one && designJob === one))
  const id = begun?.id ?? (await ensureWorkingCopy(store, wanted))
  store.writeSet({ ...store.requireSet(id), designJob: jobId })
  return id
}

export async function ensureWorkingCopy(store: WorkspaceStore, input: WantedCopy): Promise<string> {
  const { previous, title, workspaceSlug } = input
  if (!previous) return store.createSet(title, workspaceSlug).id
  const ids = store.listSets(workspaceSlug).map(({ id }) => id)
  const own = ids.filter(id => id === previous.projectId)
  const others = ids.filter(id => id !== previous.projectId)
  return (
    [...own, ...others].find(id => holdsHandoff(store, id, previous.files)) ??
    rebuildOnce(store, workspaceSlug, title, previous)
  )
}

const rebuilding = new Map<string, Promise<string>>()

/** Whoever asks for the same design meanwhile gets the same project. */
function rebuildOnce(...wanted: Parameters<typeof rebuild>): Promise<string> {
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
  // A page knows a screen's window, not how tall the screen was measured.
  const heights = new Map(screens.map(({ id, height }) => [id, height]))
  return applyWorkspacePages(row, pages).map(screen => ({ ...screen, height: heights.get(screen.id)! }))
}

async function rebuild(
  store: WorkspaceStore,
  workspaceSlug: string,
  title: string,
  { projectId, checkpoint, screens, sourceBundle }: PreviousHandoff,
): Promise<string> {
  const files = bundledFiles(sourceBundle)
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
