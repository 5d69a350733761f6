// A project whose manifest or accepted version can't be read is still there: its other versions and its working tree
// are whole. Any version brings it back; what the manifest alone knew is read from its remains.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { checkpointHistory, headCheckpointOf } from '../checkpoints/reads.ts'
import type { WorkspaceCheckpoint } from '../checkpoints/record.ts'
import { entryAt } from '../files/durable.ts'
import { SET_ID } from './identifiers.ts'
import type { ProjectReads } from './project-reads.ts'
import type { WorkspaceSet } from './records.ts'

export interface DamagedProject {
  id: string
  name: string
  createdAt: string
  updatedAt: string
  /** The newest version that can be restored. */
  lastCheckpoint: number | null
}

/** A text of the manifest, found line by line, since the file may end anywhere. */
function remainingText(manifest: string, key: string): string | undefined {
  const written = new RegExp(`^ {2}"${key}": ("(?:[^"\\\\\\n]|\\\\.)*")`, 'm').exec(manifest)?.[1]
  try {
    return written && JSON.parse(written)
  } catch {
    return undefined
  }
}

function remainsOf(store: ProjectReads, setId: string) {
  const path = store.setPath(setId, 'set.json')
  const manifest = entryAt(path)?.isFile() ? readFileSync(path, 'utf8') : ''
  const project = entryAt(store.setPath(setId))!
  return {
    name: remainingText(manifest, 'name') || 'Damaged project',
    createdAt: remainingText(manifest, 'createdAt') ?? project.birthtime.toISOString(),
    updatedAt: remainingText(manifest, 'updatedAt') ?? project.mtime.toISOString(),
    workspaceSlug: remainingText(manifest, 'workspaceSlug'),
    origin: remainingText(manifest, 'origin'),
  }
}

/** Neither the project's manifest nor the version that it names may be missing or unreadable. */
export function isDamaged(store: ProjectReads, setId: string): boolean {
  if (!entryAt(store.setPath(setId))?.isDirectory()) return false
  const set = store.readSet(setId)
  if (!set) return true
  try {
    headCheckpointOf(store, set)
    return false
  } catch {
    return true
  }
}

export const listDamagedProjects = (store: ProjectReads): DamagedProject[] =>
  readdirSync(join(store.root, 'sets'))
    .filter(name => SET_ID.test(name) && isDamaged(store, name))
    .map(id => {
      const { name, createdAt, updatedAt } = remainsOf(store, id)
      const lastCheckpoint = checkpointHistory(store, id).checkpoints.at(-1)?.n ?? null
      return { id, name, createdAt, updatedAt, lastCheckpoint }
    })

/** The manifest that a damaged project gets with one of its versions. */
export function manifestFromRemains(
  store: ProjectReads,
  setId: string,
  { n, files, setManifest }: WorkspaceCheckpoint,
): WorkspaceSet {
  const { name, createdAt, updatedAt, workspaceSlug, origin } = remainsOf(store, setId)
  const isImport =
    origin === 'import' || (!origin && Object.keys(files).some(path => path.startsWith('_imported/')))
  return {
    ...(workspaceSlug && { workspaceSlug }),
    ...(isImport && { origin: 'import' as const }),
    ...(origin === 'code' && { origin }),
    activeShadowId: null,
    schemaVersion: 2,
    engine: 'tessaloom',
    id: setId,
    name,
    createdAt,
    updatedAt,
    ...structuredClone(setManifest),
    headCheckpoint: n,
    draft: null,
  }
}
