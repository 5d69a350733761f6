// What a device needs to design for an initiative, and how its result comes back for the founder's review.
import { z } from 'zod'
import { createArtifact } from '../artifacts/save-artifact.ts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { canonicalJson, sha256 } from '../decisions/action-hash.ts'
import {
  AWAITS_REVIEW,
  type DesignJobRow,
  type DesignResult,
  handoffOf,
  touchDesign,
} from '../designs/design-job.ts'
import { companyContext, companyDesign } from '../library/studio-context.ts'
import { notify } from '../notifications/notify.ts'
import type { JsonObject } from '../records.ts'
import { Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { signedIn } from '../trpc.ts'
import { approvedDocuments } from '../work/approved-plan.ts'
import { failDesign } from './design-queue.ts'
import type { DesignJobContext } from './records.ts'

const execution = signedIn.input(z.object({ jobId: idOf('design_jobs'), executionId: idOf('design_jobs') }))

export const getRunnerDesignJob = execution.query(({ ctx: { store, account }, input }): DesignJobContext => {
  const job = owned<DesignJobRow>(store, account.id, 'design_jobs', input.jobId)
  if (job.status !== 'running') throw new Refusal('CONFLICT', 'This design is no longer being worked on.')
  const language = store.get<{ language: string }>(
    'SELECT language FROM visual_languages WHERE workspace_id = ?',
    job.workspace_id,
  )
  const { slug } = store.get<{ slug: string }>('SELECT slug FROM workspaces WHERE id = ?', job.workspace_id)!
  const company = companyContext(store, job.workspace_id, slug)
  const design = companyDesign(store, job.workspace_id, slug)
  return {
    job: {
      title: job.title,
      prompt: job.prompt,
      ...(job.reference_context && { referenceContext: job.reference_context }),
    },
    previous: previousHandoff(store, job),
    initiativeContext: initiativePacket(store, job.mission_id),
    ...(design && { companyDesign: design }),
    ...(company && { companyContext: company }),
    ...(language && { visualLanguage: JSON.parse(language.language) as JsonObject }),
  }
})

function previousHandoff(store: Store, job: DesignJobRow): JsonObject | null {
  if (!job.previous_job_id) return null
  const previous = store.get<DesignJobRow>('SELECT * FROM design_jobs WHERE id = ?', job.previous_job_id)
  return previous ? handoffOf(store, previous) : null
}

/** The initiative as it stands, frozen under its own hash. Source code stays on the founder's device. */
function initiativePacket(store: Store, missionId: string): JsonObject {
  const initiative = conversationById(store, missionId)
  const approved = approvedDocuments(store, missionId)
  const plans = approved.length ? approved : planDrafts(store, missionId)
  const sections = [
    `# ${nameOf(initiative)}\n\n${initiative.objective}`,
    ...plans.map(plan => `# ${plan.title}\n\n${plan.content}`),
  ]
  const packet = {
    missionId,
    workspaceContext: sections.join('\n\n').slice(0, 250_000),
    files: [],
    sourceOrigin: null,
    sourcePaths: [],
  }
  return { ...packet, packetHash: sha256(canonicalJson(packet)) }
}

const planDrafts = (store: Store, missionId: string) =>
  store.all<{ title: string; content: string }>(
    `SELECT a.title, v.content FROM links l JOIN artifacts a ON a.id = l.ref JOIN artifact_versions v
       ON v.id = a.version_id WHERE l.conversation_id = ? AND l.kind IN ('plan', 'plan_draft') ORDER BY a.rowid`,
    missionId,
  )

const longText = z.string().max(20_000)

const delivery = z.discriminatedUnion('success', [
  z.object({
    success: z.literal(true),
    projectId: madeId,
    summary: longText,
    handoff: z.looseObject({ checkpoint: z.int() }),
  }),
  z.object({
    success: z.literal(false),
    projectId: madeId.optional(),
    summary: longText,
    failure: longText,
  }),
])

/** A delivery that was answered but not heard may be sent again unchanged. */
export const deliverRunnerDesign = execution
  .input(z.object({ result: delivery }))
  .mutation(({ ctx: { store, account }, input: { jobId, result } }): void =>
    store.write(touch => {
      const job = owned<DesignJobRow>(store, account.id, 'design_jobs', jobId)
      if (!result.success) {
        store.run(
          'UPDATE design_jobs SET project_id = ifnull(?, project_id) WHERE id = ?',
          result.projectId ?? null,
          jobId,
        )
        failDesign(store, jobId, result.failure, result.summary)
        return
      }
      const handoff = canonicalJson(result.handoff)
      if (job.status !== 'running') {
        if (job.result && (JSON.parse(job.result) as DesignResult).contentHash === sha256(handoff)) return
        throw new Refusal('CONFLICT', 'This design is no longer being worked on.')
      }
      const saved = createArtifact(store, touch, job.workspace_id, {
        title: job.title,
        type: 'studio_design_handoff',
        content: handoff,
        source: 'agent',
      })
      const { projectId, summary } = result
      const delivered: DesignResult = { projectId, checkpoint: result.handoff.checkpoint, ...saved }
      store.run(
        `UPDATE design_jobs SET status = 'review', summary = ?, project_id = ?, result = ? WHERE id = ?`,
        summary,
        projectId,
        JSON.stringify(delivered),
        jobId,
      )
      // The room shows the design where this line stands.
      addEvent(
        store,
        { id: job.mission_id, workspace_id: job.workspace_id },
        {
          type: 'design',
          title: `Design ready for review: ${job.title}`,
          resourceType: 'artifact',
          resourceId: saved.artifactId,
          metadata: { result: { versionId: saved.versionId } },
        },
      )
      touchDesign(store, touch, job)
      touch({ workspaceId: job.workspace_id, entity: 'action', missionId: job.mission_id })
      // One that a newer request has replaced is there to look at, but waits for nobody.
      if (store.get(`SELECT 1 FROM design_jobs d WHERE d.id = ? AND ${AWAITS_REVIEW}`, jobId))
        notify(store, touch, job.workspace_id, {
          kind: 'design_ready',
          title: `${job.title} is ready to review`,
          body: summary,
          route: `/initiatives/${job.mission_id}?review=design-${jobId}`,
          waitsFor: jobId,
        })
    }),
  )
