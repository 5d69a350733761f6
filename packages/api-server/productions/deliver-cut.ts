import { z } from 'zod'
import { registerUpload } from '../media/upload-media.ts'
import { Refusal } from '../refusal.ts'
import { owned } from '../store/owned.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import { tellRun } from './cut-work.ts'
import { nameOfCut, type RenderRow } from './renders.ts'
import { briefOf, findRun } from './run.ts'

/**
 * The device sent the film to /upload; here it enters the library. A delivery may be repeated, and one of a device that
 * was taken for lost counts as well.
 */
export const deliverRunnerCut = signedIn
  .input(z.object({ executionId: idOf('creative_renders'), storageKey: fieldOf('uploads.key') }))
  .mutation(({ ctx: { store, account }, input: { executionId, storageKey } }): void =>
    store.write(touch => {
      const cut = owned<RenderRow>(store, account.id, 'creative_renders', executionId)
      if (cut.status === 'ready') return
      if (cut.status === 'failed') throw new Refusal('CONFLICT', 'This cut is no longer waited for.')
      const film = registerUpload(store, touch, cut.workspace_id, {
        title: nameOfCut(cut),
        storageKey,
        // The founder knows it by the name of its production, and an agent looks for it by that.
        description: `Cut of the production “${briefOf(findRun(store, cut.workspace_id, cut.run_id)).title}”`,
      })
      if (!film.mimeType.startsWith('video/')) throw new Refusal('BAD_REQUEST', 'This is not a film.')
      store.run(
        `UPDATE creative_renders SET status = 'ready', media_id = ?, error = NULL WHERE id = ?`,
        film.id,
        cut.id,
      )
      tellRun(
        store,
        touch,
        cut,
        'Cut rendered',
        `“${film.title}” is in the library as ${film.id}. Review it.`,
      )
    }),
  )
