// The device's side of agent work: it listens for what to do and reports what came of it.
import { z } from 'zod'
import { conversationById } from '../conversations/conversation.ts'
import type { DesignJobRow } from '../designs/design-job.ts'
import { owned } from '../store/owned.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { signedIn } from '../trpc.ts'
import { endTurn } from '../turns/end-turn.ts'
import type { RunRow } from '../turns/run.ts'
import { takeWords } from '../turns/speak.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { claimTurn, messagesOfTurn } from './claim-turn.ts'
import { claimDesign, failDesign } from './design-queue.ts'
import type { TurnMessage, TurnRequest } from './records.ts'

const name = z.string().min(1).max(200)
const probe = z.object({ state: z.string().max(40), detail: z.string().max(2000) })

export const onRunnerWork = signedIn
  .input(
    z.object({
      deviceId: madeId,
      name,
      kind: z.enum(['cloud', 'desktop']).default('desktop'),
      appVersion: name,
      capabilities: z.array(name).default([]),
      probes: z
        .object({ claude: probe.optional(), codex: probe.optional(), deepseek: probe.optional() })
        .default({}),
      /** What the device still works on from before a lost connection. */
      running: z.array(idOf('runs', 'design_jobs')).default([]),
      /** The prompts whose answers it still waits for. */
      asking: z.array(idOf('prompts')).default([]),
    }),
  )
  .subscription(({ ctx: { store, runners, account }, input: { running, asking, ...device }, signal }) =>
    runners.connect(account.id, { ...device, probedAt: store.now() }, { running, asking }, signal!),
  )

/** Takes an offered turn or design in hand: one device gets it, and a turn comes with all it is given. */
export const claimRunnerWork = signedIn
  .input(z.object({ executionId: idOf('runs', 'design_jobs'), deviceId: madeId }))
  .mutation(({ ctx: { store, runners, account }, input }): { turn: TurnRequest | null } => {
    const { executionId, deviceId } = input
    const turn = store.write(() => {
      const run = workOf(store, account.id, executionId)
      const kind = runners.connected(account.id, deviceId)?.kind ?? 'desktop'
      return 'engine' in run ? claimTurn(store, run, deviceId, kind) : claimDesign(store, run, deviceId)
    })
    runners.claimed(account.id, deviceId, executionId)
    return { turn: turn ?? null }
  })

/** Everything that the founder has said to the turn so far, so the answer may get lost. */
export const takeRunnerMessages = signedIn
  .input(z.object({ executionId: idOf('runs') }))
  .mutation(({ ctx: { store, account }, input }): TurnMessage[] =>
    store.write(touch => {
      const run = owned<RunRow>(store, account.id, 'runs', input.executionId)
      if (run.finished_at) return []
      if (takeWords(store, run)) touchConversation(store, touch, conversationById(store, run.conversation_id))
      return messagesOfTurn(store, run.id)
    }),
  )

const outcome = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('completed'), result: z.unknown().optional() }),
  z.object({
    kind: z.literal('failed'),
    message: z.string().max(20_000),
    /** What the founder can mend in the conversation itself. */
    reason: z.literal('folder-gone').optional(),
  }),
])

/** Ends an execution; told twice, the first time counts. */
export const answerRunnerWork = signedIn
  .input(z.object({ executionId: idOf('runs', 'design_jobs'), outcome }))
  .mutation(({ ctx: { store, runners, account }, input: { executionId, outcome } }): void => {
    if (runners.answer(account.id, executionId, outcome)) return
    runners.ended(account.id, executionId)
    const failure = outcome.kind === 'failed' ? outcome.message : null
    const work = workOf(store, account.id, executionId)
    if ('engine' in work)
      store.write(touch =>
        endTurn(
          store,
          touch,
          work.id,
          failure === null
            ? { status: 'Completed' }
            : {
                status: 'Failed',
                error: failure || 'The turn stopped before finishing.',
                reason: outcome.kind === 'failed' ? outcome.reason : undefined,
              },
        ),
      )
    else failDesign(store, work.id, failure || 'The design ended without a result.')
  })

/** A run's id and a design's are both made at random, so the id alone tells which it is. */
const workOf = (store: Store, accountId: string, id: string): RunRow | DesignJobRow =>
  store.get('SELECT 1 FROM design_jobs WHERE id = ?', id)
    ? owned<DesignJobRow>(store, accountId, 'design_jobs', id)
    : owned<RunRow>(store, accountId, 'runs', id)
