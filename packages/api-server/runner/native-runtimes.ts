import type { Services } from '../context.ts'
import { chooseModel } from '../engine-models.ts'
import type { Engine } from '../records.ts'
import { signedIn } from '../trpc.ts'
import type { NativeRuntimes } from './records.ts'

const PREFERRED: Engine[] = ['claude', 'codex', 'deepseek']

/** What setup runs on: the first agent tool that is ready on the founder's device. */
export function setupEngine({ runners }: Pick<Services, 'runners'>, accountId: string) {
  const probes = runners.deviceOf(accountId)?.probes
  const engine = PREFERRED.find(engine => probes?.[engine]?.state === 'ready')
  return engine ? chooseModel(engine) : null
}

export const getNativeRuntimes = signedIn.query(({ ctx }): NativeRuntimes => {
  const device = ctx.runners.deviceOf(ctx.account.id)
  const ready = (engine: Engine) => device?.probes[engine]?.state === 'ready'
  return {
    availability: device ? 'online' : 'offline',
    executionDevice: device ? { kind: device.kind, name: device.name } : null,
    default: setupEngine(ctx, ctx.account.id),
    probes: device?.probes ?? null,
    claude: ready('claude'),
    codex: ready('codex'),
    deepseek: ready('deepseek'),
  }
})
