import { isTooDeep } from '@quorvane/operating-contracts'
import { initTRPC } from '@trpc/server'
import { ZodError, z } from 'zod'
import { requireCurrentClient } from './client-version.ts'
import type { Context } from './context.ts'
import { findConversation } from './conversations/conversation.ts'
import { plainFaultOf } from './input-faults.ts'
import { Refusal } from './refusal.ts'
import { fieldOf, idOf } from './store/record-id.ts'
import { isStorageFault } from './store/store.ts'
import { explainUnwritten } from './store/unopened-records.ts'
import { findWorkspace, findWorkspaceById } from './workspaces/workspace.ts'

const t = initTRPC.context<Context>().create({
  isDev: false,
  sse: { ping: { enabled: true, intervalMs: 15_000 }, client: { reconnectAfterInactivityMs: 45_000 } },
  errorFormatter({ shape, error }) {
    const { reason, place } = error instanceof Refusal ? error : {}
    return { ...shape, message: sentence(error), data: { ...shape.data, ...standing(error), reason, place } }
  },
})

/** Whoever can wait for a disk that takes nothing now asks again. */
const standing = ({ cause }: Error) =>
  isStorageFault(cause) ? { code: 'SERVICE_UNAVAILABLE' as const, httpStatus: 503 } : {}

function sentence(error: Error & { code: string }): string {
  if (error.code === 'BAD_REQUEST' && error.cause instanceof ZodError) return plainFaultOf(error.cause)
  if (isStorageFault(error.cause)) return explainUnwritten(error.cause)
  if (error.code === 'INTERNAL_SERVER_ERROR') return 'Something went wrong on the server. Try again.'
  return error.message
}

export const router = t.router
export const createCaller = t.createCallerFactory

/** For a signed-in account on a client that is new enough. */
export const signedIn = t.procedure.use(async ({ ctx, next, getRawInput }) => {
  requireCurrentClient(ctx)
  if (!ctx.account) throw new Refusal('UNAUTHORIZED', 'Sign in first.')
  // Once on record, it could not be read again.
  if (isTooDeep(await getRawInput())) throw new Refusal('BAD_REQUEST', 'This is nested too deeply.')
  return next({ ctx: { account: ctx.account } })
})

/** For one workspace of the account; another account's workspace does not exist. */
export const inWorkspace = signedIn
  .input(z.object({ workspaceSlug: fieldOf('workspaces.slug') }))
  .use(({ ctx, input, next }) =>
    next({ ctx: { workspace: findWorkspace(ctx.store, ctx.account.id, input.workspaceSlug) } }),
  )

export const inWorkspaceById = signedIn
  .input(z.object({ workspaceId: idOf('workspaces') }))
  .use(({ ctx, input, next }) =>
    next({ ctx: { workspace: findWorkspaceById(ctx.store, ctx.account.id, input.workspaceId) } }),
  )

/** For one conversation (initiative, discussion, intake or Build) of the account. */
export const inConversation = signedIn
  .input(z.object({ sessionId: idOf('conversations') }))
  .use(({ ctx, input, next }) =>
    next({ ctx: { conversation: findConversation(ctx.store, ctx.account.id, input.sessionId) } }),
  )
