// The device's side of agent work: it listens for what to do and reports what came of it.
import { z } from 'zod'
import { conversationById } from '../conversations/conversation.ts'
import type { DesignJobRow } from '../designs/design-job.ts'
import { claimCut, failCut } from '../productions/cut-queue.ts'
import type { RenderRow } from '../productions/renders.ts'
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
import type { ClaimedWork, TurnMessage } from './records.ts'

const work = idOf('runs', 'design_jobs', 'creative_renders')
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
      running: z.array(work).default([]),
      /** The prompts whose answers it still waits for. */
      asking: z.array(idOf('prompts')).default([]),
    }),
  )
  .subscription(({ ctx: { store, runners, account }, input: { running, asking, ...device }, signal }) =>
    runners.connect(account.id, { ...device, probedAt: store.now() }, { running, asking }, signal!),
  )

/** Takes offered work in hand: one device gets it, and a turn or a cut comes with all it needs. */
export const claimRunnerWork = signedIn
  .input(z.object({ executionId: work, deviceId: madeId }))
  .mutation(({ ctx: { store, runners, account }, input }): ClaimedWork => {
    const { executionId, deviceId } = input
    const claimed = store.write((): ClaimedWork => {
      const found = findWork(store, account.id, executionId)
      switch (found.kind) {
        case 'turn': {
          const kind = runners.connected(account.id, deviceId)?.kind ?? 'desktop'
          return { turn: claimTurn(store, found.row, deviceId, kind), cut: null }
        }
        case 'design':
          claimDesign(store, found.row, deviceId)
          return { turn: null, cut: null }
        case 'cut':
          return { turn: null, cut: claimCut(store, found.row, deviceId) }
      }
    })
    runners.claimed(account.id, deviceId, executionId)
    return claimed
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
  .input(z.object({ executionId: work, outcome }))
  .mutation(({ ctx: { store, runners, account }, input: { executionId, outcome } }): void => {
    if (runners.answer(account.id, executionId, outcome)) return
    runners.ended(account.id, executionId)
    const failure = outcome.kind === 'failed' ? outcome.message : null
    const { kind } = findWork(store, account.id, executionId)
    if (kind === 'turn')
      store.write(touch =>
        endTurn(
          store,
          touch,
          executionId,
          failure === null
            ? { status: 'Completed' }
            : {
                status: 'Failed',
                error: failure || 'The turn stopped before finishing.',
                reason: outcome.kind === 'failed' ? outcome.reason : undefined,
              },
        ),
      )
    else if (kind === 'design')
      failDesign(store, executionId, failure || 'The design ended without a result.')
    else failCut(store, executionId, failure || 'The cut ended without a film.')
  })

type Found =
  { kind: 'turn'; row: RunRow } | { kind: 'design'; row: DesignJobRow } | { kind: 'cut'; row: RenderRow }

/** All ids of work are made at random, so the id alone tells what it is. */
function findWork(store: Store, accountId: string, id: string): Found {
  if (store.get('SELECT 1 FROM design_jobs WHERE id = ?', id))
    return { kind: 'design', row: owned(store, accountId, 'design_jobs', id) }
  if (store.get('SELECT 1 FROM creative_renders WHERE id = ?', id))
    return { kind: 'cut', row: owned(store, accountId, 'creative_renders', id) }
  return { kind: 'turn', row: owned(store, accountId, 'runs', id) }
}
