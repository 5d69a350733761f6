import type { Store } from '../store/store.ts'

/**
 * Made by mistake, or to look around: nobody set it up, and nobody works there either. Who began to without that, as with
 * a mailbox or a Build for the company's own source, is in earnest.
 */
export const isUnused = (store: Store, workspaceId: string) =>
  !!store.get(
    `SELECT 1 FROM workspaces w WHERE id = ? AND setup_completed_at IS NULL
       AND NOT EXISTS (SELECT 1 FROM conversations WHERE workspace_id = w.id AND kind NOT IN ('setup', 'automation'))
       AND NOT EXISTS (SELECT 1 FROM cases WHERE workspace_id = w.id)
       AND NOT EXISTS (SELECT 1 FROM automations WHERE workspace_id = w.id
         AND coalesce(config -> '$.brief', config -> '$.library', config -> '$.support') IS NULL)`,
    workspaceId,
  )
