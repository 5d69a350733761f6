import type { Account } from '../auth/sessions.ts'
import type { Services } from '../context.ts'
import { appRouter } from '../router.ts'
import { createCaller } from '../trpc.ts'

export const SAMPLE_FOUNDER = 'founder@quorvane.example'

const actAs = createCaller(appRouter)
export type Founder = ReturnType<typeof actAs>

export const founderOf = (services: Services, account: Account): Founder =>
  actAs(
    { ...services, account, origin: '', client: { name: null, version: null } },
    { signal: new AbortController().signal },
  )
