// The company's own tool server as a support source, where it offers its customers' conversations.
import type { CaseCommand } from '@quorvane/operating-contracts'
import type { ConnectionRow } from '../integrations/connection.ts'
import { answerOf, askOnce } from '../integrations/tool-server/ask-once.ts'
import { addressOf } from '../integrations/tool-server/company-server.ts'
import { type ToolServer, withToolServer } from '../integrations/tool-server/connect.ts'
import {
  knownStatus,
  pageSchema,
  type SupportTools,
  supportToolsOf,
} from '../integrations/tool-server/support-tools.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import type { SupportSource } from './support-source.ts'

export const withToolServerSource = <Result>(
  services: Means,
  connection: ConnectionRow,
  work: (source: SupportSource) => Promise<Result>,
): Promise<Result> =>
  withToolServer(addressOf(services, connection), async server => {
    const tools = supportToolsOf(await server.tools())
    if (!tools)
      throw new Refusal('PRECONDITION_FAILED', 'The tool server no longer offers customers’ conversations.')
    return work({
      can: { reply: tools.reply ?? null, statuses: tools.setStatus?.statuses ?? [] },
      page: cursor => read(server, tools, cursor ? { cursor } : {}),
      async conversation(id) {
        const { conversations } = await read(server, tools, { conversation: id })
        const found = conversations.find(conversation => conversation.id === id)
        if (!found) throw new Refusal('NOT_FOUND', 'The support source no longer has this conversation.')
        return found
      },
      carryOut({ id }, command, requestKey) {
        const { tool, given } = callOf(tools, id, command)
        return askOnce(server, tool, given, requestKey)
      },
    })
  })

async function read(
  server: ToolServer,
  tools: SupportTools,
  given: { cursor?: string } | { conversation: string },
) {
  let answer: unknown
  try {
    const told = await server.call(tools.list.tool, given, '')
    if (told.isError) throw new Error('The tool failed.')
    answer = answerOf(told)
  } catch {
    // Nothing of it is logged or shown: a server can put the token that we sent into its answer.
    throw new Refusal('BAD_REQUEST', 'The support source did not answer. Try again in a moment.')
  }
  const page = pageSchema.safeParse(answer)
  if (!page.success)
    throw new Refusal(
      'BAD_REQUEST',
      `The support source answered what Quorvane can’t read (${page.error.issues[0]!.path.join('.') || 'answer'}).`,
    )
  return {
    ...page.data,
    conversations: page.data.conversations.map(({ status, ...conversation }) => ({
      ...conversation,
      status: status && knownStatus(status, tools),
    })),
  }
}

function callOf({ reply, setStatus }: SupportTools, conversation: string, command: CaseCommand) {
  if (command.kind === 'send_reply' && reply)
    return { tool: reply.tool, given: { conversation, content: command.content } }
  if (command.kind === 'set_status' && setStatus?.statuses.some(({ value }) => value === command.status))
    return { tool: setStatus.tool, given: { conversation, status: command.status } }
  throw new Refusal('PRECONDITION_FAILED', 'The support source does not offer this any more.')
}
