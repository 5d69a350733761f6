import { z } from 'zod'
import { fieldOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import type { WorkspaceSettings } from './records.ts'
import { workingDirectoriesOf } from './working-directories.ts'
import { findWorkspace, workspaceRecord } from './workspace.ts'

export const getWorkspace = signedIn
  .input(z.object({ slug: fieldOf('workspaces.slug') }))
  .query(({ ctx: { store, account, origin }, input }): WorkspaceSettings => {
    const workspace = findWorkspace(store, account.id, input.slug)
    return {
      ...workspaceRecord(workspace, origin),
      workingDirectories: workingDirectoriesOf(store, workspace.id),
    }
  })
