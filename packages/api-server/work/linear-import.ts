import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { linearIssues } from '../integrations/linear/linear-issues.ts'
import { linearAccess } from '../integrations/linear-connection.ts'
import { once } from '../store/once.ts'
import { madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { omittedDescriptionCharacters, workOfIssue } from './linear-work.ts'
import type { LinearImportResult, LinearPreview } from './records.ts'
import { saveWork } from './save-work.ts'

/** Ids of Linear's, which lead to no record of ours. */
const theirIds = (most: number) => z.array(madeId).min(1).max(most)

export const previewLinearImport = inWorkspace
  .input(
    z.object({
      teamIds: theirIds(500),
      cursor: z.string().max(1000).optional(),
      limit: z.int().min(1).max(100).default(25),
    }),
  )
  .query(async ({ ctx, input: { teamIds, cursor, limit } }): Promise<LinearPreview> => {
    const access = linearAccess(ctx, ctx.workspace.id, teamIds)
    const { issues, nextCursor } = await linearIssues(access, { teamIds, cursor, limit })
    return {
      issues: issues.map(issue => ({
        id: issue.id,
        identifier: issue.identifier,
        title: issue.title,
        stateType: issue.state.type,
        omittedDescriptionCharacters: omittedDescriptionCharacters(issue),
      })),
      connectionRevision: access.revision,
      ...(nextCursor && { nextCursor }),
    }
  })

/** Copies issues into new work items. One that was copied before stays as the founder edited it. */
export const importLinearWork = inWorkspace
  .input(
    z.object({
      teamIds: theirIds(500),
      issueIds: theirIds(100),
      expectedConnectionRevision: z.string(),
      operationId: madeId,
    }),
  )
  .mutation(async ({ ctx, input }): Promise<LinearImportResult> => {
    const { store, workspace } = ctx
    const { teamIds, expectedConnectionRevision, operationId } = input
    const issueIds = [...new Set(input.issueIds)]
    const open = () => linearAccess(ctx, workspace.id, teamIds, expectedConnectionRevision)
    const { issues } = await linearIssues(open(), { teamIds, issueIds, limit: issueIds.length })
    return store.write(touch =>
      once(store, workspace.id, 'importLinearWork', { ...input, requestId: operationId }, () => {
        // It may have been taken away while Linear answered.
        open()
        const result: LinearImportResult = { imported: [], alreadyImported: [], rejected: [] }
        for (const issueId of issueIds) {
          const isKnown = store.get(
            'SELECT 1 FROM work_items WHERE workspace_id = ? AND linear_issue_id = ?',
            workspace.id,
            issueId,
          )
          const issue = issues.find(({ id }) => id === issueId)
          const fields = issue && workOfIssue(issue)
          if (isKnown) result.alreadyImported.push(issueId)
          else if (!fields) result.rejected.push(issueId)
          else {
            const id = randomUUID()
            saveWork(store, touch, { workspaceId: workspace.id, id, fields })
            store.run('UPDATE work_items SET linear_issue_id = ? WHERE id = ?', issueId, id)
            result.imported.push(issueId)
          }
        }
        return result
      }),
    )
  })
