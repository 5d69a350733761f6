import { z } from 'zod'
import { conversationById, isClosed } from '../conversations/conversation.ts'
import { Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import { type DesignJobRow, nextPlace, replaceWaiting, touchDesign } from './design-job.ts'
import { takeBackFailure } from './design-work.ts'

/** A design that failed waits for a device again, with the words that it was asked for, as the newest request. */
export const retryInitiativeDesign = signedIn
  .input(z.object({ jobId: idOf('design_jobs') }))
  .mutation(({ ctx: { store, account }, input }): void =>
    store.write(touch => {
      const job = owned<DesignJobRow>(store, account.id, 'design_jobs', input.jobId)
      if (job.status !== 'failed') throw new Refusal('CONFLICT', 'This design was taken up again already.')
      const initiative = conversationById(store, job.mission_id)
      if (isClosed(initiative)) throw new Refusal('CONFLICT', 'This initiative is closed.')
      takeBackFailure(store, job)
      replaceWaiting(store, touch, initiative)
      store.run(
        `UPDATE design_jobs SET status = 'queued', failure = NULL, summary = NULL, device_id = NULL, created_at = ?,
           asked = ? WHERE id = ?`,
        store.now().toISOString(),
        nextPlace(store),
        job.id,
      )
      touchDesign(store, touch, job)
      // Home named it among what stands still.
      touch({ workspaceId: job.workspace_id, entity: 'action', missionId: job.mission_id })
      store.callDevices({ workspaceId: job.workspace_id, work: job.id })
    }),
  )
