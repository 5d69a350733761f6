import { z } from 'zod'
import { createArtifact } from '../artifacts/save-artifact.ts'
import { addEvent } from '../conversations/events.ts'
import { notify } from '../notifications/notify.ts'
import { Refusal } from '../refusal.ts'
import { canonicalJson, sha256 } from '../store/canonical-json.ts'
import { owned } from '../store/owned.ts'
import { madeId } from '../store/record-id.ts'
import { inDesignWork } from './design-context.ts'
import { AWAITS_REVIEW, type DesignJobRow, type DesignResult, openedAs, touchDesign } from './design-job.ts'
import { failDesign } from './design-work.ts'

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
export const deliverRunnerDesign = inDesignWork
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
          ...openedAs(delivered),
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
