// The one reference that isn't frozen for good: the founder may ask for the company's new look in an old design.
import type { ActiveTheme } from '../theme/metadata.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { put } from './reference-files.ts'
import { type SourceContext, writeSourceContext } from './source-context.ts'

export const THEME = 'references/theme.css'

/** Only where the design began with the company's theme. */
export function withCurrentTheme(
  store: WorkspaceStore,
  projectId: string,
  context: SourceContext,
  theme: ActiveTheme | null,
): SourceContext {
  const { [THEME]: known, ...others } = context.fileHashes ?? {}
  const current = theme && sha256(theme.css)
  if (!known || !current || known === current) return context
  // Should the application end in between, no hash speaks of a file that is another by then.
  writeSourceContext(store, projectId, { ...context, fileHashes: others })
  put(store.workspacePath(projectId), THEME, theme.css)
  const next = { ...context, fileHashes: { ...others, [THEME]: current } }
  writeSourceContext(store, projectId, next)
  return next
}
