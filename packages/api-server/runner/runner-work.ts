// The device's side of agent work: it listens for what to do and reports what came of it.
import { z } from 'zod'
import type { DesignJobRow } from '../designs/design-job.ts'
import { owned } from '../store/owned.ts'
import { signedIn } from '../trpc.ts'
import { endTurn, type RunRow } from '../turns/end-turn.ts'
import { failDesign } from './design-queue.ts'

const name = z.string().min(1).max(200)
const probe = z.object({ state: z.string().max(40), detail: z.string().max(2000) })

export const onRunnerWork = signedIn
  .input(
    z.object({
      deviceId: name,
      name,
      kind: z.enum(['cloud', 'desktop']).default('desktop'),
      appVersion: name,
      capabilities: z.array(name).default([]),
      probes: z
        .object({ claude: probe.optional(), codex: probe.optional(), deepseek: probe.optional() })
        .default({}),
      /** What the device still works on from before a lost connection. */
      running: z.array(z.string()).default([]),
    }),
  )
  .subscription(({ ctx: { runners, account }, input: { running, ...device }, signal }) =>
    runners.connect(account.id, device, running, signal!),
  )

const outcome = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('completed'), result: z.unknown().optional() }),
  z.object({ kind: z.literal('failed'), message: z.string().max(20_000) }),
])

/** Ends an execution; told twice, the first time counts. */
export const answerRunnerWork = signedIn
  .input(z.object({ executionId: z.string(), outcome }))
  .mutation(({ ctx: { store, runners, account }, input: { executionId, outcome } }): void => {
    if (runners.answer(account.id, executionId, outcome)) return
    const design = store.get('SELECT 1 FROM design_jobs WHERE id = ?', executionId)
    if (design) {
      const job = owned<DesignJobRow>(store, account.id, 'design_jobs', executionId)
      const undelivered = 'The design ended without a result.'
      failDesign(store, job.id, outcome.kind === 'failed' ? outcome.message || undelivered : undelivered)
      return
    }
    const run = owned<RunRow>(store, account.id, 'runs', executionId)
    store.write(touch =>
      endTurn(
        store,
        touch,
        run.id,
        outcome.kind === 'completed'
          ? { status: 'Completed' }
          : { status: 'Failed', error: outcome.message || 'The turn stopped before finishing.' },
      ),
    )
  })
