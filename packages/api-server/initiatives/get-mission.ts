import { inConversation } from '../trpc.ts'
import { missionRecord } from './mission-record.ts'

export const getMission = inConversation.query(({ ctx }) => missionRecord(ctx.store, ctx.conversation))
