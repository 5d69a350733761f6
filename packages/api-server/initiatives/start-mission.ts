import { z } from 'zod'
import { openConversation } from '../conversations/open-conversation.ts'
import { startOptions, text } from '../engine-input.ts'
import { requireMedia } from '../media/attached.ts'
import { once } from '../store/once.ts'
import { madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'

const startInput = z.object({
  objective: text,
  surface: z.literal('growth').optional(),
  /** The same request sent again starts no second initiative. */
  discussionRequestId: madeId.optional(),
  ...startOptions,
})

export const startMission = inWorkspace
  .input(startInput)
  .mutation(({ ctx: { store, workspace, account }, input }) =>
    store.write(touch =>
      once(store, workspace.id, 'startMission', input.discussionRequestId, () => {
        requireMedia(store, workspace.id, input.mediaIds)
        const sessionId = openConversation(store, touch, {
          ...input,
          workspaceId: workspace.id,
          userId: account.id,
          kind: input.surface ?? 'initiative',
        })
        return { sessionId }
      }),
    ),
  )
