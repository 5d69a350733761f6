import { knownUntil } from '../conversations/known-until.ts'
import { inConversation } from '../trpc.ts'
import { missionRecord } from './mission-record.ts'

export const getMission = inConversation
  .input(knownUntil)
  .query(({ ctx, input }) => missionRecord(ctx.store, ctx.conversation, input.knownUntil))
