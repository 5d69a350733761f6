import { z } from 'zod'
import { mediaGenerationQuote, mediaGenerationRequest } from '../creative/generation.ts'
import { money } from '../money.ts'
import { defineAction, recordOf, wordsOf } from './action-definition.ts'

const named = z.object({ request: z.object({ title: z.string().min(1) }) })

export const generateMediaAction = defineAction({
  type: 'generate_media',
  risk: 'Spend',
  name: 'a generated video',
  payload: z.object({ request: mediaGenerationRequest, quote: mediaGenerationQuote }),
  subject: stored => wordsOf(recordOf(stored.request).title),
  title(stored) {
    const { data } = named.safeParse(stored)
    return `Review video — ${data?.request.title ?? 'Untitled'}`
  },
  detail(payload) {
    const cents = recordOf(payload.quote).estimatedCostCents
    const cost = typeof cents === 'number' ? money(cents, 'USD') : 'the'
    return `Review prompt, references and ${cost} estimated fal charge.`
  },
  effect: ({ quote }) =>
    `Approving asks fal for this video at once. It costs about ${money(quote.estimatedCostCents, 'USD')}.`,
})
