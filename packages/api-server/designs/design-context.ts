// What a device needs to know to design for an initiative.
import { z } from 'zod'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { companyContext, companyDesign } from '../library/studio-context.ts'
import type { JsonObject } from '../records.ts'
import { Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { cut } from '../text.ts'
import { signedIn } from '../trpc.ts'
import { approvedDocuments } from '../work/approved-plan.ts'
import { type DesignJobRow, handoffOf, jobById } from './design-job.ts'
import type { DesignJobContext, InitiativeToDesign } from './records.ts'

/** A device may come back with a design that was given up, while another one draws it. */
export const inDesignWork = signedIn
  .input(
    z.object({
      jobId: idOf('design_jobs'),
      /** The attempt; the design's own id stands for whichever is under way. */
      executionId: fieldOf('design_jobs.id', 'design_jobs.attempt_id'),
    }),
  )
  .use(({ ctx: { store, account }, input: { jobId, executionId }, next }) => {
    const { attempt_id } = owned<DesignJobRow>(store, account.id, 'design_jobs', jobId)
    if (executionId !== jobId && executionId !== attempt_id)
      throw new Refusal('CONFLICT', 'This design is no longer being worked on.')
    return next()
  })

export const getRunnerDesignJob = inDesignWork.query(
  ({ ctx: { store, account }, input }): DesignJobContext => {
    const job = owned<DesignJobRow>(store, account.id, 'design_jobs', input.jobId)
    if (job.status !== 'running') throw new Refusal('CONFLICT', 'This design is no longer being worked on.')
    const language = store.get<{ language: string }>(
      'SELECT language FROM visual_languages WHERE workspace_id = ?',
      job.workspace_id,
    )
    const { slug } = store.get<{ slug: string }>(
      'SELECT slug FROM workspaces WHERE id = ?',
      job.workspace_id,
    )!
    const company = companyContext(store, job.workspace_id, slug)
    const design = companyDesign(store, job.workspace_id, slug)
    const before = jobBefore(store, job)
    return {
      job: {
        title: job.title,
        prompt: job.prompt,
        ...(job.reference_context && { referenceContext: job.reference_context }),
      },
      previous: nearestHandoff(store, before),
      previousJobId: job.previous_job_id,
      previousFailed: before?.status === 'failed',
      initiativeContext: initiativeContext(store, job.mission_id),
      ...(design && { companyDesign: design }),
      ...(company && { companyContext: company }),
      ...(language && { visualLanguage: JSON.parse(language.language) as JsonObject }),
    }
  },
)

const jobBefore = (store: Store, { previous_job_id: id }: DesignJobRow) => (id ? jobById(store, id) : null)

/** A request that brought nothing passes on what it was to go on from. */
const nearestHandoff = (store: Store, job: DesignJobRow | null): JsonObject | null =>
  job && (handoffOf(store, job) ?? nearestHandoff(store, jobBefore(store, job)))

/** The initiative as it stands. The code in its working folder stays on the founder's device, which adds it there. */
function initiativeContext(store: Store, missionId: string): InitiativeToDesign {
  const initiative = conversationById(store, missionId)
  const approved = approvedDocuments(store, missionId)
  const plans = approved.length ? approved : planDrafts(store, missionId)
  const sections = [
    `# ${nameOf(initiative)}\n\n${initiative.objective}`,
    ...plans.map(plan => `# ${plan.title}\n\n${plan.content}`),
  ]
  return {
    missionId,
    workspaceContext: cut(sections.join('\n\n'), 250_000),
    workingDirectory: initiative.working_directory,
  }
}

const planDrafts = (store: Store, missionId: string) =>
  store.all<{ title: string; content: string }>(
    `SELECT a.title, v.content FROM links l JOIN artifacts a ON a.id = l.ref JOIN artifact_versions v
       ON v.id = a.version_id WHERE l.conversation_id = ? AND l.kind IN ('plan', 'plan_draft') ORDER BY a.rowid`,
    missionId,
  )
