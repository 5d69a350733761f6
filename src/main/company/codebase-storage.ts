import path from 'node:path'
import { CodebaseStore } from '@quorvane/studio'
import { requireWorkspaceSlug } from '../storage/workspace-slug.ts'

export type GetCodebaseStore = (workspaceSlug: string) => CodebaseStore

/** Each workspace keeps its registry in its own folder, which `workspaceRoot` gives or refuses. */
export const configureCodebaseStorage =
  (userData: string, workspaceRoot: (workspaceSlug: string) => string): GetCodebaseStore =>
  workspaceSlug =>
    new CodebaseStore(path.join(workspaceRoot(requireWorkspaceSlug(workspaceSlug)), 'company'), userData)
