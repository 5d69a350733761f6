import type { ThemeMetadata } from '../theme/metadata.ts'
import type { WorkspaceSet } from '../workspace/store/records.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'

/** Projects that hold a company's existing design rather than a new one. */
export const designsFromOutside = (store: WorkspaceStore, workspaceSlug: string): WorkspaceSet[] =>
  store.listSets(workspaceSlug).filter(({ origin }) => origin === 'import' || origin === 'code')

/** The project that stands for the workspace's existing design: the one its theme was read from, or the only one. */
export function importAuthority(
  store: WorkspaceStore,
  workspaceSlug: string,
  source: ThemeMetadata['source'] | undefined,
): WorkspaceSet | undefined {
  const imports = designsFromOutside(store, workspaceSlug)
  const named = source?.kind === 'imported-design' && imports.find(({ id }) => id === source.setId)
  return named || (imports.length === 1 ? imports[0] : undefined)
}
