// What a design job brought, as the founder looks at it and as the studio opens it anew.
import { z } from 'zod'
import { notFound } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { type DesignJobRow, handoffOf } from './design-job.ts'
import { shownHandoff } from './handoff.ts'
import type { InitiativeDesignScreen, WorkspaceDesign } from './records.ts'

const inDesign = inWorkspace.input(z.object({ jobId: idOf('design_jobs') })).use(({ ctx, input, next }) => {
  const job = owned<DesignJobRow>(ctx.store, ctx.account.id, 'design_jobs', input.jobId)
  const handoff = job.workspace_id === ctx.workspace.id ? handoffOf(ctx.store, job) : null
  if (!handoff) throw notFound('design')
  return next({ ctx: { title: job.title, handoff } })
})

/** A screen without a picture has nothing to show. */
export const getInitiativeDesignScreens = inDesign.query(({ ctx }): InitiativeDesignScreen[] => {
  const { screens, screenshots, screenshotsDark } = shownHandoff.parse(ctx.handoff)
  return screens.flatMap(({ sourcePath: _, ...screen }) => {
    const image = screenshots.get(screen.id)
    return image ? { ...screen, image, imageDark: screenshotsDark.get(screen.id) ?? null } : []
  })
})

const SOURCE = ['projectId', 'checkpoint', 'files', 'sourceBundle', 'screens'] as const

/** What the studio needs to open the design as a project on this machine, without the pictures. */
export const getInitiativeDesignSource = inDesign.query(({ ctx: { title, handoff } }) => ({
  title: title.slice(0, 160),
  ...Object.fromEntries(SOURCE.map(field => [field, handoff[field]])),
}))

/** Each initiative's newest result, for the founder who looks for a design on another machine. */
export const listWorkspaceDesigns = inWorkspace.query(({ ctx }) =>
  ctx.store.all<WorkspaceDesign>(
    `SELECT id AS jobId, title, project_id AS projectId, json_extract(result, '$.checkpoint') AS checkpoint,
       (SELECT i.id FROM conversations i WHERE i.id = mission_id
         AND i.stage NOT IN ('RollingOut', 'Resolved', 'Abandoned') AND NOT EXISTS (
           SELECT 1 FROM design_jobs newer WHERE newer.mission_id = i.id AND newer.status IN ('queued', 'running')
         )) AS initiativeId
     FROM design_jobs WHERE asked IN (
       SELECT max(asked) FROM design_jobs
       WHERE workspace_id = ? AND result IS NOT NULL AND project_id IS NOT NULL GROUP BY mission_id
     ) ORDER BY asked DESC`,
    ctx.workspace.id,
  ),
)
