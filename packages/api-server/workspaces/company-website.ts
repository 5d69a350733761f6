import { z } from 'zod'
import { signedIn } from '../trpc.ts'

export const lookupCompanyWebsite = signedIn
  .input(z.object({ website: z.string().trim().min(1).max(500) }))
  .query(({ ctx, input }) => ctx.readWebsite(input.website))
