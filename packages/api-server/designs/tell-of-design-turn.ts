import { z } from 'zod'
import { type News, notify } from '../notifications/notify.ts'
import { once } from '../store/once.ts'
import { madeId } from '../store/record-id.ts'
import { inWorkspaceById } from '../trpc.ts'

const NEWS = {
  asks: { kind: 'prompt_pending', title: 'The designer has a question' },
  done: { kind: 'run_finished', title: 'The designer is done' },
  failed: { kind: 'run_failed', title: 'The designer couldn’t finish' },
} satisfies Record<string, Pick<News, 'kind' | 'title'>>

/** The founder's own designs are made in the studio of their device: only the window there knows how a turn ended. */
export const tellOfDesignTurn = inWorkspaceById
  .input(z.object({ outcome: z.enum(['asks', 'done', 'failed']), projectId: madeId, requestId: madeId }))
  .mutation(({ ctx: { store, workspace }, input: { outcome, projectId, requestId } }): void =>
    store.write(touch =>
      once(store, workspace.id, 'tellOfDesignTurn', { outcome, requestId }, () =>
        notify(store, touch, workspace.id, {
          ...NEWS[outcome],
          body: '',
          route: `/design?project=${encodeURIComponent(projectId)}`,
        }),
      ),
    ),
  )
