// What a room reads after its first read: what was said before, and the whole of a step that somebody opens.
import { z } from 'zod'
import { owned } from '../store/owned.ts'
import { idOf } from '../store/record-id.ts'
import { inConversation, signedIn } from '../trpc.ts'
import { type EventRow, eventOf } from './events.ts'
import type { MissionEvent, Told } from './records.ts'
import { toldBefore } from './transcript.ts'

export const getEarlierTalk = inConversation
  .input(
    z.object({
      /** Of the part that was read before. */
      earlier: z
        .string()
        .regex(/^\d{1,16}-\d{1,16}$/, 'This part of the conversation is not known.')
        .meta({ record: [], examples: ['1000000-1000000'] }),
    }),
  )
  .query(({ ctx, input }): Told => toldBefore(ctx.store, ctx.conversation.id, input.earlier))

export const getMissionStep = signedIn
  .input(z.object({ stepId: idOf('conversation_events') }))
  .query(
    ({ ctx: { store, account }, input }): MissionEvent =>
      eventOf(owned<EventRow>(store, account.id, 'conversation_events', input.stepId)),
  )
