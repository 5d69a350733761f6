// The company's own tool server as a support source, where it offers its customers' conversations.
import type { CaseCommand } from '@quorvane/operating-contracts'
import type { ConnectionRow } from '../integrations/connection.ts'
import { faultsOf, keepFaults } from '../integrations/tool-server/answer-faults.ts'
import { ask, askOnce } from '../integrations/tool-server/ask-once.ts'
import { addressOf } from '../integrations/tool-server/company-server.ts'
import { type ToolServer, withToolServer } from '../integrations/tool-server/connect.ts'
import {
  type ConversationFault,
  conversationsIn,
  knownStatus,
  type SourceConversation,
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
    const { support: tools } = supportToolsOf(await server.tools())
    if (!tools)
      throw new Refusal('PRECONDITION_FAILED', 'The tool server no longer offers customers’ conversations.')
    const read = (given: Asked) => readConversations(services, connection, { server, tools, given })
    return work({
      can: { reply: tools.reply ?? null, statuses: tools.setStatus?.statuses ?? [] },
      async page(cursor) {
        const missed = faultsOf(services, connection, tools.list.tool).flatMap(({ of }) => of ?? [])
        const page = await read(cursor ? { cursor } : {})
        const late: SourceConversation[] = []
        // What couldn't be read before comes with no later page. Others each time, or the first ones bar their way.
        for (const conversation of sample(missed, MOST_AGAIN)) {
          if (page.ids.includes(conversation)) continue
          late.push(...((await read({ conversation }).catch(() => null))?.conversations ?? []))
        }
        return { ...page, conversations: [...late, ...page.conversations] }
      },
      async conversation(id) {
        const { conversations, faults } = await read({ conversation: id })
        const found = conversations.find(conversation => conversation.id === id)
        const fault = faults.find(({ isRead }) => !isRead)
        if (fault) throw unreadable(fault.fault)
        if (!found) throw new Refusal('NOT_FOUND', 'The support source no longer has this conversation.')
        return found
      },
      carryOut({ id }, command, requestKey) {
        const { tool, given } = callOf(tools, id, command)
        return askOnce(server, tool, given, requestKey)
      },
    })
  })

const MOST_AGAIN = 10

function sample<Item>(items: Item[], most: number): Item[] {
  const from = Math.floor(Math.random() * items.length)
  return [...items.slice(from), ...items.slice(0, from)].slice(0, most)
}

type Asked = { cursor?: string } | { conversation: string }

const unreadable = (fault: string) =>
  new Refusal('BAD_REQUEST', `The support source answered what Quorvane can’t read (${fault}).`)

async function readConversations(
  services: Means,
  connection: ConnectionRow,
  { server, tools, given }: { server: ToolServer; tools: SupportTools; given: Asked },
) {
  const { tool } = tools.list
  const one = 'conversation' in given ? [given.conversation] : []
  const keep = (asked: string[], faults: ConversationFault[]) =>
    keepFaults(services, connection, { tool, asked: [...one, ...asked], faults })
  const answer = await ask(server, tool, given)
  if ('fault' in answer) {
    keep([], [{ of: one[0] ?? null, fault: answer.fault }])
    throw new Refusal('BAD_REQUEST', `The support source ${answer.fault}. Try again in a moment.`)
  }
  const { page, ids, faults } = conversationsIn(answer.said)
  const hasRoom = keep(ids, faults)
  if (!page) throw unreadable(faults[0]!.fault)
  // The next page must wait: nobody would remember what this one holds.
  if (!hasRoom) throw unreadable(`${faults.length} conversations, such as ${faults[0]?.fault}`)
  const conversations = page.conversations.map(({ status, ...conversation }) => ({
    ...conversation,
    status: status && knownStatus(status, tools),
  }))
  return { ...page, conversations, ids, faults }
}

function callOf({ reply, setStatus }: SupportTools, conversation: string, command: CaseCommand) {
  if (command.kind === 'send_reply' && reply)
    return { tool: reply.tool, given: { conversation, content: command.content } }
  if (command.kind === 'set_status' && setStatus?.statuses.some(({ value }) => value === command.status))
    return { tool: setStatus.tool, given: { conversation, status: command.status } }
  throw new Refusal('PRECONDITION_FAILED', 'The support source does not offer this any more.')
}
