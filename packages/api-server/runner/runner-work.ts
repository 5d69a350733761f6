// The device's side of agent work: it listens for what to do and reports what came of it.
import { z } from 'zod'
import { conversationById } from '../conversations/conversation.ts'
import { owned } from '../store/owned.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import { DEVICE_GONE, FOLDER_GONE, type RunRow, TOOL_AWAY } from '../turns/run.ts'
import { takeWords } from '../turns/speak.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { claimWork, findWork } from './open-work.ts'
import type { TurnMessage } from './records.ts'
import { messagesOfTurn } from './turn-request.ts'
import { type ClaimedWork, WORKS } from './works.ts'

const work = idOf(...WORKS.map(({ table }) => table))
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

/** Takes offered work in hand: one device gets it, with all it needs. */
export const claimRunnerWork = signedIn
  .input(z.object({ executionId: work, deviceId: madeId }))
  .mutation(({ ctx: { store, runners, account }, input: { executionId, deviceId } }): ClaimedWork => {
    const found = findWork(store, account.id, executionId)
    const device = runners.connected(account.id, deviceId) ?? { kind: 'desktop' as const, probes: {} }
    const given = claimWork(store, found, deviceId, device)
    runners.claimed(account.id, deviceId, executionId)
    return { [found.work.kind]: given }
  })

/** Everything that the founder has said to the turn so far, so the answer may get lost. */
export const takeRunnerMessages = signedIn
  .input(z.object({ executionId: idOf('runs') }))
  .mutation(({ ctx: { store, account }, input }): TurnMessage[] =>
    store.write(touch => {
      const run = owned<RunRow>(store, account.id, 'runs', input.executionId)
      if (run.finished_at) return []
      if (takeWords(store, run)) touchConversation(store, touch, conversationById(store, run.conversation_id))
      return messagesOfTurn(store, run)
    }),
  )

const outcome = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('completed'), result: z.unknown().optional() }),
  z.object({
    kind: z.literal('failed'),
    message: z.string().max(20_000),
    reason: z.enum([FOLDER_GONE, TOOL_AWAY, DEVICE_GONE]).optional(),
    /** When the agent tool serves again. */
    until: z.iso.datetime().optional(),
    needsSetUp: z.boolean().optional(),
    needsOtherModel: z.boolean().optional(),
    isOffline: z.boolean().optional(),
  }),
])

/** Ends an execution; told twice, the first time counts. */
export const answerRunnerWork = signedIn
  .input(z.object({ executionId: work, outcome, deviceId: madeId.optional() }))
  .mutation(({ ctx: { store, runners, account }, input: { executionId, outcome, deviceId } }): void => {
    if (runners.answer(account.id, executionId, outcome)) return
    runners.ended(account.id, executionId, deviceId, outcome.kind === 'failed' && outcome.isOffline)
    const { work, row } = findWork(store, account.id, executionId)
    // It was given up while that device was away, and another one is at it.
    const isElsewhere = deviceId && row.device_id && row.device_id !== deviceId
    if (!isElsewhere) work.ended(store, executionId, outcome)
  })
