import {
  generateMediaAction,
  type MediaGenerationQuote,
  type MediaGenerationRequest,
  mediaGenerationRequest,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import type { Services } from '../context.ts'
import { conversationById, findConversationIn } from '../conversations/conversation.ts'
import { propose, replace } from '../decisions/propose.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { quoteGeneration } from './quote.ts'

const generation = inWorkspace.input(z.object({ request: mediaGenerationRequest }))

export const quoteMediaGeneration = generation.query(
  ({ ctx: { store, workspace }, input: { request } }): MediaGenerationQuote =>
    quoteGeneration(store, workspace.id, request),
)

/** Costs nothing: fal hears of it once the founder approved it. */
export const proposeMediaGeneration = generation
  .input(z.object({ requestId, insteadOf: idOf('actions').optional() }))
  .mutation(({ ctx, input }): { id: string } => {
    const { store, workspace } = ctx
    const missionId = input.request.missionId ?? null
    if (missionId) findConversationIn(store, workspace, missionId)
    return store.write(touch =>
      once(store, workspace.id, 'proposeMediaGeneration', input, () => {
        const revised = input.insteadOf && waitingGeneration(store, workspace.id, input.insteadOf)
        if (revised) replace(store, touch, workspace.id, [revised])
        const place = {
          workspaceId: workspace.id,
          missionId: (revised && productionOf(store, revised)) || missionId,
        }
        return { id: proposeGeneration(ctx, touch, place, input.request).id }
      }),
    )
  })

interface Waiting {
  id: string
  mission_id: string | null
}

/** Left beside its revision, it would be approved and paid as well. */
const waitingGeneration = (store: Store, workspaceId: string, id: string) =>
  store.get<Waiting>(
    `SELECT id, mission_id FROM actions WHERE id = ? AND workspace_id = ? AND type = ? AND status = 'Pending'`,
    id,
    workspaceId,
    generateMediaAction.type,
  )

/** Its agent waits for the take, whoever words it. */
const productionOf = (store: Store, { mission_id: id }: Waiting) =>
  id && conversationById(store, id).kind === 'production' ? id : null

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
