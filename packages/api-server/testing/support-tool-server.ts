// A company's support desk for tests: customers write, and whoever has the token reads, answers and sets a status.
import type { SourceConversation } from '../integrations/tool-server/support-tools.ts'
import { SUPPORT } from '../integrations/tool-server/support-tools.ts'
import { startToolServer } from './tool-server.ts'

const STATUSES = [
  { value: 'open', category: 'open' },
  { value: 'waiting', label: 'Waiting on customer', category: 'pending' },
  { value: 'closed', category: 'closed' },
]

type Conversation = SourceConversation & { changed: number }

export async function startSupportDesk() {
  const conversations = new Map<string, Conversation>()
  const state = {
    pageSize: 50,
    statuses: STATUSES as typeof STATUSES | null,
    /** What happens around a change instead of a plain answer. */
    interrupt: null as ((change: () => void) => Promise<unknown>) | null,
    /** What happens while conversations are being read. */
    meanwhile: null as (() => Promise<unknown>) | null,
  }
  let clock = Date.parse('2026-03-01T08:00:00Z')
  let changes = 0
  const say = (conversation: Conversation, author: string, content: string) => {
    clock += 60_000
    conversation.changed = ++changes
    conversation.messages.push({ id: `m${changes}`, author, content, at: new Date(clock).toISOString() })
  }
  const list = ({ cursor = '0', conversation }: { cursor?: string; conversation?: string }) => {
    if (conversation) return { conversations: [conversations.get(conversation)].filter(Boolean) }
    const newer = [...conversations.values()]
      .filter(({ changed }) => changed > Number(cursor))
      .sort((a, b) => a.changed - b.changed)
    const page = newer.slice(0, state.pageSize)
    return {
      conversations: page,
      cursor: String(page.at(-1)?.changed ?? cursor),
      more: newer.length > page.length,
    }
  }
  const inputSchema = { type: 'object' as const }
  const server = await startToolServer({
    tools: () => [
      { name: 'list_tickets', inputSchema, _meta: { [SUPPORT]: { does: 'list' } } },
      { name: 'answer_ticket', inputSchema, _meta: { [SUPPORT]: { does: 'reply', maxLength: 2000 } } },
      ...(state.statuses
        ? [
            {
              name: 'set_ticket_status',
              inputSchema,
              _meta: { [SUPPORT]: { does: 'set_status', statuses: state.statuses } },
            },
          ]
        : []),
    ],
    async answer(tool, given) {
      if (tool === 'list_tickets') {
        await state.meanwhile?.()
        return list(given)
      }
      const conversation = conversations.get(String(given.conversation))!
      const change = () => {
        if (tool === 'answer_ticket') say(conversation, 'support', String(given.content))
        else {
          conversation.changed = ++changes
          conversation.status = STATUSES.find(({ value }) => value === given.status)!
        }
      }
      if (state.interrupt) return state.interrupt(change)
      change()
      return { status: 'applied' }
    },
  })
  return {
    ...server,
    state,
    conversations,
    /** A customer writes, for the first time or again. */
    writes(id: string, content: string, about: Partial<SourceConversation> = {}) {
      const known = conversations.get(id)
      const conversation: Conversation = known ?? {
        id,
        subject: '',
        customer: 'Ida Krogh',
        topic: 'Payments',
        status: state.statuses?.[0],
        messages: [],
        changed: 0,
        ...about,
      }
      conversations.set(id, conversation)
      say(conversation, 'customer', content)
    },
  }
}
export type SupportDesk = Awaited<ReturnType<typeof startSupportDesk>>
