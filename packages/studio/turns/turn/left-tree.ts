// What lay in the project's tree when the author's last turn ended. A restored version or a page that was deleted since
// is no difference to the head, but one to what the author remembers.
import { z } from 'zod'
import { workspaceHashes } from '../../workspace/checkpoints/commit.ts'
import { readJson, writeJsonAtomically } from '../../workspace/files/json.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { changedPathsBetween } from '../../workspace/tree/snapshot.ts'

const leftTree = z.object({ head: z.number().nullable(), files: z.record(z.string(), z.string()) })

const fileOf = (store: WorkspaceStore, projectId: string) => store.contextPath(projectId, 'last-turn.json')

export const rememberTree = (store: WorkspaceStore, projectId: string): void =>
  writeJsonAtomically(fileOf(store, projectId), {
    head: store.requireSet(projectId).headCheckpoint,
    files: Object.fromEntries(workspaceHashes(store, projectId)),
  })

/** Nothing of a turn that left no record. */
export function changesSinceTurn(store: WorkspaceStore, projectId: string) {
  const { data } = leftTree.safeParse(readJson(fileOf(store, projectId)))
  if (!data) return undefined
  const now = workspaceHashes(store, projectId)
  const paths = changedPathsBetween(new Map(Object.entries(data.files)), now)
  return {
    head: data.head,
    paths: paths.map(path => (now.has(path) ? path : `${path} (removed)`)),
  }
}
