// What lay in the project's tree when an author's last turn ended. A restored version or a page that was deleted since
// is no difference to the head, but one to what the author remembers, and so is a new text about the company. Each model
// remembers its own turns alone.
import { z } from 'zod'
import { workspaceHashes } from '../../workspace/checkpoints/commit.ts'
import { sha256 } from '../../workspace/files/hashed.ts'
import { readJson, writeJsonAtomically } from '../../workspace/files/json.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { changedPathsBetween } from '../../workspace/tree/snapshot.ts'
import { type ContextTexts, contextFilesOf } from '../context/context-files.ts'

const leftTree = z.object({ head: z.number().nullable(), files: z.record(z.string(), z.string()) })
/** By model, the last turn's at the end. */
const leftTrees = z.record(z.string(), leftTree).catch({})

const fileOf = (store: WorkspaceStore, projectId: string) => store.contextPath(projectId, 'last-turns.json')

/** With the texts that the host gives the author in this turn: it has them only now, or from an earlier one. */
function hashesWith(store: WorkspaceStore, projectId: string, context: ContextTexts) {
  const hashes = workspaceHashes(store, projectId)
  for (const [path, text] of Object.entries(contextFilesOf(context))) hashes.set(path, sha256(text))
  return hashes
}

export function rememberTree(
  store: WorkspaceStore,
  projectId: string,
  modelId: string,
  context: ContextTexts,
): void {
  const file = fileOf(store, projectId)
  const { [modelId]: _, ...others } = leftTrees.parse(readJson(file))
  const files = Object.fromEntries(hashesWith(store, projectId, context))
  const { headCheckpoint: head } = store.requireSet(projectId)
  writeJsonAtomically(file, { ...others, [modelId]: { head, files } })
}

/** Of a model that is new here, what changed since anybody's last turn; nothing where no turn left a record. */
export function changesSinceTurn(
  store: WorkspaceStore,
  projectId: string,
  modelId: string,
  context: ContextTexts,
) {
  const trees = leftTrees.parse(readJson(fileOf(store, projectId)))
  const left = trees[modelId] ?? Object.values(trees).at(-1)
  if (!left) return undefined
  // Earlier versions noted nothing of the host's texts, and nobody knows whether those changed.
  const isWhole = Object.keys(contextFilesOf(context)).some(path => path in left.files)
  const now = isWhole ? hashesWith(store, projectId, context) : workspaceHashes(store, projectId)
  const paths = changedPathsBetween(new Map(Object.entries(left.files)), now)
  return {
    head: left.head,
    paths: paths.map(path => (now.has(path) ? path : `${path} (removed)`)),
  }
}
