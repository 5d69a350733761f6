import { z } from 'zod'
import type { Services } from '../context.ts'
import { conversationById } from '../conversations/conversation.ts'
import { roomOf } from '../conversations/room.ts'
import { faultOf } from '../input-faults.ts'
import { checked, Refusal } from '../refusal.ts'
import { once } from '../store/once.ts'
import { owned } from '../store/owned.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { wellFormed } from '../text.ts'
import { signedIn } from '../trpc.ts'
import type { RunRow } from '../turns/run.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { withoutEmptyIds } from './empty-ids.ts'

export interface HostToolCall {
  /** The agent tool's own id for the call. */
  callId: string
  name: string
  input: unknown
}

/** Runs one call for an open turn. A call that is sent again is answered as before and changes nothing more. */
export async function callHostTool(
  services: Services,
  accountId: string,
  runId: string,
  { callId, name, input }: HostToolCall,
): Promise<unknown> {
  const { store } = services
  const use = () => {
    const run = owned<RunRow>(store, accountId, 'runs', runId)
    if (run.finished_at) throw new Refusal('CONFLICT', 'This turn has ended.')
    return { services, accountId, run, conversation: conversationById(store, run.conversation_id) }
  }
  const { run, conversation } = use()
  const tool = roomOf(conversation.kind).tools.find(tool => tool.name === name)
  if (!tool) throw new Refusal('NOT_FOUND', `There is no tool “${name}” in this conversation.`)
  const checkedInput = checked(tool.input, withoutEmptyIds(tool.input, input), faultOf)
  if (tool.readOnly) return (await tool.run(use(), checkedInput)) ?? null
  await tool.check?.(use(), checkedInput)
  return store.write(touch =>
    once(store, run.workspace_id, 'callHostTool', { requestId: `${runId} ${callId}`, name, input }, () => {
      const answer = tool.run({ ...use(), touch }, checkedInput)
      touchConversation(store, touch, conversationById(store, conversation.id))
      return answer ?? null
    }),
  )
}

export const callRunnerTool = signedIn
  .input(
    z.object({
      executionId: idOf('runs'),
      callId: madeId,
      name: z.string(),
      input: z.unknown(),
    }),
  )
  .mutation(
    async ({ ctx, input: { executionId, ...call } }): Promise<{ answer: unknown }> => ({
      answer: wellFormed(await callHostTool(ctx, ctx.account.id, executionId, call)),
    }),
  )
