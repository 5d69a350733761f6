import {
  generateMediaAction,
  type MediaGenerationQuote,
  type MediaGenerationRequest,
  mediaGenerationRequest,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { findConversationIn } from '../conversations/conversation.ts'
import { propose } from '../decisions/propose.ts'
import { once, requestId } from '../store/once.ts'
import type { Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { quoteGeneration } from './quote.ts'

const generation = inWorkspace.input(z.object({ request: mediaGenerationRequest }))

export const quoteMediaGeneration = generation.query(
  ({ ctx: { store, workspace }, input: { request } }): MediaGenerationQuote =>
    quoteGeneration(store, workspace.id, request),
)

/** Costs nothing: fal hears of it once the founder approved it. */
export const proposeMediaGeneration = generation
  .input(z.object({ requestId }))
  .mutation(({ ctx, input }): { id: string } => {
    const { store, workspace } = ctx
    const missionId = input.request.missionId ?? null
    if (missionId) findConversationIn(store, workspace, missionId)
    const place = { workspaceId: workspace.id, missionId }
    return store.write(touch =>
      once(store, workspace.id, 'proposeMediaGeneration', input, () => ({
        id: proposeGeneration(ctx, touch, place, input.request).id,
      })),
    )
  })

/** Puts a paid video before the founder, with what it is estimated to cost now. */
export const proposeGeneration = (
  services: Services,
  touch: Touch,
  place: { workspaceId: string; missionId: string | null },
  request: MediaGenerationRequest,
) =>
  propose(services, touch, place, generateMediaAction, {
    request,
    quote: quoteGeneration(services.store, place.workspaceId, request),
  })
