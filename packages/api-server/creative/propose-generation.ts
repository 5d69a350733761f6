import {
  generateMediaAction,
  type MediaGenerationQuote,
  mediaGenerationRequest,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { propose } from '../decisions/propose.ts'
import { once, requestId } from '../store/once.ts'
import { inWorkspace } from '../trpc.ts'
import { quoteGeneration } from './quote.ts'

const generation = inWorkspace.input(z.object({ request: mediaGenerationRequest }))

export const quoteMediaGeneration = generation.query(
  ({ ctx: { store, workspace }, input: { request } }): Promise<MediaGenerationQuote> =>
    quoteGeneration(store, workspace.id, request),
)

/** Costs nothing: fal hears of it once the founder approved it. */
export const proposeMediaGeneration = generation
  .input(z.object({ requestId }))
  .mutation(async ({ ctx, input }): Promise<{ id: string }> => {
    const { store, workspace } = ctx
    const { request } = input
    const missionId = request.missionId ?? null
    if (missionId) findConversationIn(store, workspace, missionId)
    const quote = await quoteGeneration(store, workspace.id, request)
    return store.write(touch =>
      once(store, workspace.id, 'proposeMediaGeneration', input, () => {
        const place = { workspaceId: workspace.id, missionId }
        const { id } = propose(ctx, touch, place, generateMediaAction, { request, quote })
        return { id }
      }),
    )
  })
