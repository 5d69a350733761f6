// What a project designs against instead of the workspace's theme, with the hash of every frozen file: the material
// can't change under the author.
import { readFileSync } from 'node:fs'
import { z } from 'zod'
import { entryAt } from '../workspace/files/durable.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import { writePrivateJson } from '../workspace/files/json.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'

const sourceContext = z.looseObject({
  tokens: z.string(),
  references: z.string(),
  modelId: z.string(),
  workspaceContext: z.string().optional(),
  fileHashes: z.record(z.string(), z.string()).optional(),
})
export type SourceContext = z.infer<typeof sourceContext>

const contextFile = (store: WorkspaceStore, projectId: string) =>
  store.contextPath(projectId, 'native-source.json')

export function readNativeSourceContext(store: WorkspaceStore, projectId: string): SourceContext | null {
  const file = contextFile(store, projectId)
  if (!entryAt(file)) return null
  const read = sourceContext.safeParse(parsed(readFileSync(file, 'utf8')))
  if (!read.success) throw new Error('Invalid native project reference context')
  for (const [path, hash] of Object.entries(read.data.fileHashes ?? {}))
    if (sha256(readFileSync(store.linkSafePath(projectId, 'workspace', ...path.split('/')))) !== hash)
      throw new Error(`Frozen design reference changed: ${path}`)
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
