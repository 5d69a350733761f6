import type { EarlierSources } from '../../theme/conformance/earlier-sources.ts'
import { headCheckpointOf, readWorkspaceCheckpointFile } from '../../workspace/checkpoints/reads.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'

/** Nothing before a project's first checkpoint. */
export function acceptedSources(store: WorkspaceStore, set: WorkspaceSet): EarlierSources | undefined {
  const head = headCheckpointOf(store, set)
  if (!head) return undefined
  const texts = new Map<string, string>()
  return {
    id: `${set.id} ${head.n}`,
    textOf(file) {
      if (!Object.hasOwn(head.files, file)) return undefined
      const text = texts.get(file) ?? readWorkspaceCheckpointFile(store, set.id, head, file).toString('utf8')
      texts.set(file, text)
      return text
    },
  }
}
