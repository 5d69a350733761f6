// What a project designs against instead of the workspace's theme, with the hash of every frozen file: the material
// can't change under the author.
import { readFileSync, rmSync } from 'node:fs'
import { isDeepStrictEqual } from 'node:util'
import { z } from 'zod'
import { entryAt } from '../workspace/files/durable.ts'
import { writePrivateJson } from '../workspace/files/json.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { frozenSecrets, hashesInStep } from './frozen-files.ts'
import type { FrozenFile } from './initiative-packet.ts'
import { withoutFiles } from './reference-texts.ts'

const sourceContext = z.looseObject({
  tokens: z.string(),
  references: z.string(),
  modelId: z.string(),
  workspaceContext: z.string().optional(),
  fileHashes: z.record(z.string(), z.string()).optional(),
  ignoredPaths: z.array(z.string()).optional(),
})
export type SourceContext = z.infer<typeof sourceContext>

const contextFile = (store: WorkspaceStore, projectId: string) =>
  store.contextPath(projectId, 'native-source.json')

/** What a caller is about to freeze. */
interface ComingSource {
  files: readonly FrozenFile[]
  ignoredPaths: readonly string[] | undefined
}

export const hasSourceContext = (store: WorkspaceStore, projectId: string): boolean =>
  !!entryAt(contextFile(store, projectId))

/**
 * For whoever is about to design in the working tree or to save it: secrets leave it, the hashes follow a restored
 * version, and any other change of a frozen file is refused.
 */
export function readNativeSourceContext(
  store: WorkspaceStore,
  projectId: string,
  coming?: ComingSource,
): SourceContext | null {
  const saved = savedContext(store, projectId)
  const secrets = frozenSecrets(store.workspacePath(projectId), coming?.ignoredPaths ?? saved?.ignoredPaths)
  let context = saved
  if (saved?.fileHashes) {
    const fileHashes = hashesInStep(store, projectId, saved.fileHashes, coming?.files)
    for (const path of secrets) delete fileHashes[path]
    const gone = Object.keys(saved.fileHashes).filter(path => !fileHashes[path])
    context = { ...saved, references: withoutFiles(saved.references, gone), fileHashes }
    if (!isDeepStrictEqual(context, saved)) writeSourceContext(store, projectId, context)
  }
  // Also without a context: a project that was opened from a hand-off has the files all the same.
  for (const path of secrets) rmSync(store.workspacePath(projectId, path))
  return context
}

function savedContext(store: WorkspaceStore, projectId: string): SourceContext | null {
  if (!hasSourceContext(store, projectId)) return null
  const read = sourceContext.safeParse(parsed(readFileSync(contextFile(store, projectId), 'utf8')))
  if (!read.success) throw new Error('Invalid native project reference context')
  return read.data
}

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

export const writeSourceContext = (store: WorkspaceStore, projectId: string, context: SourceContext): void =>
  writePrivateJson(contextFile(store, projectId), context)
