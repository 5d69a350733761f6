import { z } from 'zod'
import type { JsonObject } from '../records.ts'
import { checked } from '../refusal.ts'
import { requireCurrent } from '../store/current.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { SLUGS } from './baseline/baseline.ts'
import { archivedText, copyAt, inForce, POSTURE, saveCopy, withoutArchiveLine } from './copies.ts'
import { endOvertaken } from './overtaken.ts'
import { postureOf, postureText } from './posture.ts'
import type { OperatingDocument, OperatingDocumentWithContent } from './records.ts'

export const listOperatingDocuments = inWorkspace.query(
  ({
    ctx: { store, account, workspace },
  }): { documents: OperatingDocument[]; posture: JsonObject | null } => {
    const company = { accountId: account.id, workspaceId: workspace.id }
    return {
      documents: SLUGS.map(slug => {
        const { content: _, ...row } = inForce(store, company, slug)
        return row
      }),
      posture: postureOf(store, company),
    }
  },
)

export const getOperatingDocument = inWorkspace
  .input(z.object({ slug: z.enum(SLUGS) }))
  .query(({ ctx: { store, account, workspace }, input }) =>
    inForce(store, { accountId: account.id, workspaceId: workspace.id }, input.slug),
  )

export const saveOperatingDocument = inWorkspace
  .input(
    z.object({
      slug: z.enum([...SLUGS, POSTURE]),
      scope: z.enum(['workspace', 'account']),
      /** Absent where this scope has no copy yet. */
      expectedRevision: idOf('artifact_versions').optional(),
      content: z.string().max(100_000).regex(/\S/, 'Write the guidance before saving it.'),
      reason: z.string().max(2000),
      /** Left out, an archived document stays archived. */
      archived: z.boolean().optional(),
    }),
  )
  .mutation(({ ctx: { store, account, workspace }, input }): OperatingDocumentWithContent | null => {
    const { slug, scope, expectedRevision, archived, reason } = input
    const company = { accountId: account.id, workspaceId: workspace.id }
    return store.write(touch => {
      const save = (content: string) =>
        saveCopy(store, touch, company, { slug, scope, reason, content, source: 'founder' })
      if (slug === POSTURE) {
        // Settings are chosen, not written: the last choice counts.
        checked(postureText, input.content)
        save(input.content)
        return null
      }
      requireCurrent(copyAt(store, company, slug, scope)?.version_id ?? '', expectedRevision ?? '')
      if (archived === undefined) save(input.content)
      else save(archived ? archivedText(input.content, store.now()) : withoutArchiveLine(input.content))
      endOvertaken(store, touch, account.id)
      return inForce(store, company, slug, scope)
    })
  })
