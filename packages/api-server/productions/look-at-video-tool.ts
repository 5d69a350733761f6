import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { mediaOfKinds } from '../media/media-of-kinds.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { saveInspection } from './inspections.ts'
import { runById } from './run.ts'

const stills = z.object({
  durationSeconds: z.number(),
  pictures: z.array(z.object({ atSeconds: z.number(), jpeg: z.string() })).min(1),
})

const PATIENCE_MS = 90_000

export const lookAtVideoTool = agentTool({
  name: 'look_at_video',
  description:
    'See still pictures of a take or of a rendered cut. What you call seen in review_video must have been looked at here.',
  // It adds a receipt, but repeated it does no harm.
  readOnly: true,
  input: z.object({
    mediaId: idOf('media').describe('Of the take, or of the cut.'),
    atSeconds: z
      .array(z.number().min(0).max(600))
      .max(8)
      .default([])
      .describe('When; left out, four pictures from its beginning to its end.'),
  }),
  async run({ services: { store, runners }, accountId, conversation }, { mediaId, atSeconds }) {
    const run = runById(store, conversation.id)
    if (!run) throw notFound('creative run')
    const media = mediaOfKinds(store, run.workspace_id, ['image', 'video']).find(({ id }) => id === mediaId)
    if (!media) throw notFound('film')
    // Taken for gone, it would be left out of the takes that need it.
    if (media.mimeType.startsWith('image/'))
      throw new Refusal(
        'BAD_REQUEST',
        'This is a picture, and only films can be looked at. Takes can still refer to it; whether they look like it is for the founder to say.',
      )
    const answer = await runners.ask(
      accountId,
      executionId => ({ kind: 'stills', executionId, mediaId, atSeconds }),
      { needs: 'video', timeout: PATIENCE_MS },
    )
    const { data: seen } = stills.safeParse(answer)
    if (!seen) throw new Refusal('BAD_REQUEST', 'The device showed no pictures of this film.')
    const seconds = seen.pictures.map(picture => picture.atSeconds)
    const told = {
      receiptId: saveInspection(store, run, mediaId, seconds),
      durationSeconds: seen.durationSeconds,
      picturesAtSeconds: seconds,
    }
    return {
      content: [
        { type: 'text', text: JSON.stringify(told) },
        ...seen.pictures.map(({ jpeg }) => ({ type: 'image', data: jpeg, mimeType: 'image/jpeg' })),
      ],
    }
  },
})
