import { z } from 'zod'
import { happened } from '../happenings/happening.ts'
import { settle } from '../notifications/notify.ts'
import { Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import { tellAgent } from '../turns/tell-agent.ts'
import { aboutDesign, type DesignJobRow, type DesignResult, openedAs, touchDesign } from './design-job.ts'

const version = {
  artifactId: idOf('artifacts'),
  versionId: idOf('artifact_versions'),
  contentHash: fieldOf('artifact_versions.content_hash'),
}

/** Approves exactly the version that the founder looked at. */
export const approveInitiativeDesign = signedIn
  .input(z.object({ jobId: idOf('design_jobs'), ...version }))
  .mutation(({ ctx: { store, account }, input }): void =>
    store.write(touch => {
      const job = owned<DesignJobRow>(store, account.id, 'design_jobs', input.jobId)
      if (job.status !== 'review') throw new Refusal('CONFLICT', 'This design no longer waits for approval.')
      const result = JSON.parse(job.result!) as DesignResult
      if ((Object.keys(version) as (keyof typeof version)[]).some(key => input[key] !== result[key]))
        throw new Refusal(
          'CONFLICT',
          'A newer version of this design is there. Look at it before you approve.',
        )
      store.run(`UPDATE design_jobs SET status = 'approved' WHERE id = ?`, job.id)
      touchDesign(store, touch, job)
      happened(store, touch, 'design', 'approved', job)
      settle(store, touch, job.workspace_id, job.id)
      touch({ workspaceId: job.workspace_id, entity: 'action', missionId: job.mission_id })
      tellAgent(
        store,
        touch,
        job.mission_id,
        { what: 'Design approved', about: aboutDesign(job) },
        { event: openedAs(result) },
      )
    }),
  )
