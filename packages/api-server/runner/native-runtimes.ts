import { z } from 'zod'
import { type Account, findLentSession } from '../auth/sessions.ts'
import type { Services } from '../context.ts'
import type { Engine } from '../records.ts'
import { signedIn } from '../trpc.ts'
import { readyTool, TOOLS } from './ready-tool.ts'
import type { NativeRuntimes } from './records.ts'
import type { DeviceInfo } from './runners.ts'

/** What setup runs on. */
export const setupEngine = ({ runners }: Pick<Services, 'runners'>, accountId: string) =>
  readyTool(runners.deviceOf(accountId)?.probes)

/** What a device said this recently is still true. */
const FRESH_MS = 5000

const isFresh = ({ probedAt }: DeviceInfo, now: Date) => now.getTime() - probedAt.getTime() < FRESH_MS

const probes = z.partialRecord(z.enum(TOOLS), z.object({ state: z.string(), detail: z.string() }))

/** The founder may just have installed a tool or signed in to it, so a device with a tool that isn't ready looks again. */
async function lookAgain({ runners, store }: Pick<Services, 'runners' | 'store'>, accountId: string) {
  const device = runners.deviceOf(accountId)
  if (!device?.capabilities.includes('agent') || isFresh(device, store.now())) return
  if (TOOLS.every(engine => device.probes[engine]?.state === 'ready')) return
  const asked = runners.ask(accountId, executionId => ({ kind: 'probes', executionId }), { timeout: 3000 })
  const told = probes.safeParse(await asked.catch(() => null))
  if (told.success) Object.assign(device, { probes: told.data, probedAt: store.now() })
}

function worksForAnother({ runners, store, mayRunAgents }: Services, account: Account) {
  const served = findLentSession(store)?.browser.account.id
  if (!served || served === account.id || !runners.deviceOf(served)) return undefined
  return mayRunAgents(account) ? 'last' : 'only'
}

export const getNativeRuntimes = signedIn.query(async ({ ctx }): Promise<NativeRuntimes> => {
  // A founder who has just signed in sees the window before its own device has signed on. While this machine works for
  // another, none comes.
  if (!worksForAnother(ctx, ctx.account)) await ctx.runners.arrival(ctx.account.id)
  await lookAgain(ctx, ctx.account.id)
  const device = ctx.runners.deviceOf(ctx.account.id)
  const another = device ? undefined : worksForAnother(ctx, ctx.account)
  const ready = (engine: Engine) => device?.probes[engine]?.state === 'ready'
  return {
    availability: device ? 'online' : 'offline',
    ...(another && { worksForAnother: another }),
    executionDevice: device ? { kind: device.kind, name: device.name } : null,
    default: setupEngine(ctx, ctx.account.id),
    probes: device?.probes ?? null,
    claude: ready('claude'),
    codex: ready('codex'),
    deepseek: ready('deepseek'),
  }
})
