import {
  generateMediaAction,
  type MediaGenerationQuote,
  mediaGenerationRequest,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { propose } from '../decisions/propose.ts'
import { inWorkspace } from '../trpc.ts'
import { quoteGeneration } from './quote.ts'

const generation = inWorkspace.input(z.object({ request: mediaGenerationRequest }))

export const quoteMediaGeneration = generation.query(
  ({ ctx: { store, workspace }, input: { request } }): Promise<MediaGenerationQuote> =>
    quoteGeneration(store, workspace.id, request),
)

/** Costs nothing: fal hears of it once the founder approved it. */
export const proposeMediaGeneration = generation.mutation(
  async ({ ctx, input: { request } }): Promise<{ id: string }> => {
    const { store, workspace } = ctx
    const missionId = request.missionId ?? null
    if (missionId) findConversationIn(store, workspace, missionId)
    const quote = await quoteGeneration(store, workspace.id, request)
    return store.write(touch => {
      const place = { workspaceId: workspace.id, missionId }
      const { id } = propose(ctx, touch, place, generateMediaAction, { request, quote })
      return { id }
    })
  },
)
