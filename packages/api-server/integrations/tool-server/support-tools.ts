// How a company's tool server offers its customers' conversations: three tools say in their listing, under this name,
// what they do.
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { z } from 'zod'
import type { ToolServerCheck } from '../records.ts'

export const SUPPORT = 'quorvane/support'

const sourceStatusSchema = z.object({
  value: z.string().min(1).max(200),
  label: z.string().max(200).optional(),
  category: z.string().max(40),
})
type SourceStatus = z.output<typeof sourceStatusSchema>

const offerSchema = z.discriminatedUnion(
  'does',
  [
    /** Takes {cursor?} and answers a page of what changed since; or {conversation}, the id of one. */
    z.object({ does: z.literal('list') }),
    /** Takes {conversation, content} and answers as an operation does. */
    z.object({ does: z.literal('reply'), maxLength: z.int().min(1).max(20_000).default(5000) }),
    /** Takes {conversation, status}. */
    z.object({ does: z.literal('set_status'), statuses: z.array(sourceStatusSchema).min(1).max(50) }),
  ],
  { error: ({ code }) => (code === 'invalid_union' ? 'must be list, reply or set_status' : undefined) },
)
type Offer = z.output<typeof offerSchema>
type Offered<Does extends Offer['does']> = Extract<Offer, { does: Does }> & { tool: string }

export interface SupportTools {
  list: Offered<'list'>
  reply?: Offered<'reply'>
  setStatus?: Offered<'set_status'>
}

const CATEGORY = /^(open|pending|closed)$/

/** No support when the server has no conversations to offer, or nothing in its offer that can be used. */
export function supportToolsOf(tools: Tool[]): {
  support: SupportTools | null
  faults: ToolServerCheck['faults']
} {
  const faults: ToolServerCheck['faults'] = []
  const offers: (Offer & { tool: string })[] = []
  for (const { name: tool, _meta } of tools) {
    if (_meta?.[SUPPORT] === undefined) continue
    const told = (fault: string) => void faults.push({ tool: tool.slice(0, 64), fault: fault.slice(0, 300) })
    const { data, error } = offerSchema.safeParse(_meta[SUPPORT])
    for (const { path, message } of error?.issues ?? []) told(`${path.join('.') || 'offer'}: ${message}`)
    if (!data) continue
    if (offers.some(({ does }) => does === data.does)) told(`does: another tool does ${data.does} already`)
    else offers.push({ ...data, tool })
    // Any other word counts as open.
    for (const { value, category } of data.does === 'set_status' ? data.statuses : [])
      if (!CATEGORY.test(category)) told(`${value}.category: must be open, pending or closed`)
  }
  const find = <Does extends Offer['does']>(does: Does) =>
    offers.find(offer => offer.does === does) as Offered<Does> | undefined
  const list = find('list')
  if (!list && offers[0])
    faults.push({
      tool: offers[0].tool.slice(0, 64),
      fault: 'does: no tool does list, which the others need',
    })
  return {
    support: list ? { list, reply: find('reply'), setStatus: find('set_status') } : null,
    faults,
  }
}

const MOST_MESSAGES = 1000

const SIDES = new Set(['customer', 'support'])

/** However it is written. */
function sideOf(author: string): string {
  const side = author.trim().toLowerCase()
  return SIDES.has(side) ? side : author
}

const WHO_IS_WHO = 'must be customer, or support for your own people'

/** Other names are those of the company's own people, unless nobody is the customer: where that first shows. */
function customerMissing(messages: { author: string }[]): [number, 'author'] | null {
  const odd = messages.findIndex(({ author }) => !SIDES.has(author))
  return odd >= 0 && !messages.some(({ author }) => author === 'customer') ? [odd, 'author'] : null
}

/** One endless conversation must not keep all others out. */
const latestOf = <Message extends { at: string }>(messages: Message[]) =>
  messages.length > MOST_MESSAGES
    ? messages.toSorted((a, b) => Date.parse(a.at) - Date.parse(b.at)).slice(-MOST_MESSAGES)
    : messages

const text = (longest: number) => z.string().transform(value => value.slice(0, longest))
/** What a server has nothing for it leaves out, or says `null`. */
const optionalText = (longest: number) =>
  text(longest)
    .nullish()
    .transform(value => value ?? '')

/** Servers that set a status by its value name it so in their conversations too; what it means says their offer. */
const statusSchema = z.union([
  sourceStatusSchema,
  z
    .string()
    .min(1)
    .max(200)
    .transform((value): SourceStatus => ({ value, category: '' })),
])

export const knownStatus = (status: SourceStatus, { setStatus }: SupportTools): SourceStatus =>
  (!status.category && setStatus?.statuses.find(({ value }) => value === status.value)) || status

const conversationSchema = z.object({
  id: z.string().min(1).max(200),
  subject: optionalText(500),
  customer: optionalText(200),
  topic: optionalText(100),
  severity: text(40)
    .nullish()
    .transform(value => value ?? undefined)
    .optional(),
  status: statusSchema.nullish(),
  messages: z
    .array(
      z.object({
        id: z.string().min(1).max(200),
        author: text(40).transform(sideOf),
        content: text(100_000),
        at: z.iso
          .datetime({ offset: true, error: 'must be a time such as 2026-01-05T09:00:00Z' })
          .transform(at => new Date(at).toISOString()),
      }),
    )
    .superRefine((messages, { addIssue }) => {
      // Beside "support", another name can only be the customer's.
      const path = customerMissing(messages)
      if (path && messages.some(({ author }) => author === 'support'))
        addIssue({ code: 'custom', path, message: WHO_IS_WHO })
    })
    .transform(latestOf),
})
type Told = z.output<typeof conversationSchema>

export interface SourceMessage {
  id: string
  author: 'customer' | 'support' | (string & {})
  /** Who it was, where neither name says it; of the company's own words, who else got them. */
  writer?: string
  /** Of the company's own words: which writers they answer; everybody, where left out. */
  to?: string[] | undefined
  /** It needs no answer, as a comment that was hidden. */
  settled?: boolean
  content: string
  /** Photos or documents came with it, and stay where they are. */
  hasFile?: boolean
  at: string
  /** The mailbox's thread in which it stands. */
  thread?: string
}
export type SourceConversation = Omit<Told, 'messages'> & {
  /** What the customer's letters call them: it proves nothing. */
  customerName?: string | undefined
  messages: SourceMessage[]
}

const pageSchema = z.object({
  conversations: z.array(z.looseObject({ id: conversationSchema.shape.id })).max(200),
  /** From which the next call goes on, also after the last page. */
  cursor: z.string().max(2000).nullish(),
  more: z.boolean().nullish().transform(Boolean),
})

export type ConversationPage = Omit<z.output<typeof pageSchema>, 'conversations'> & {
  conversations: SourceConversation[]
}

export interface ConversationFault {
  fault: string
  /** The conversation came in all the same. */
  isRead?: true
  /** The conversation; none for the answer as a whole. */
  of: string | null
}

/** What can be read of a page, and what can't: one odd conversation must not keep all others out. */
export function conversationsIn(answer: unknown): {
  page: ConversationPage | null
  /** The ids of all conversations in it. */
  ids: string[]
  faults: ConversationFault[]
} {
  const { data, error } = pageSchema.safeParse(answer)
  if (error) {
    const [{ path, message }] = error.issues as [z.core.$ZodIssue]
    return { page: null, ids: [], faults: [{ of: null, fault: `${path.join('.') || 'answer'}: ${message}` }] }
  }
  const faults: ConversationFault[] = []
  const conversations = data.conversations.flatMap(given => {
    const { data: conversation, error } = conversationSchema.safeParse(given)
    const told = (path: PropertyKey[], message: string, more = {}) =>
      faults.push({ of: given.id, fault: `${[given.id, ...path].join('.')}: ${message}`, ...more })
    if (error) {
      const [{ path, message }] = error.issues as [z.core.$ZodIssue]
      told(path, message)
      return []
    }
    const path = customerMissing(conversation.messages)
    if (path) told(path, WHO_IS_WHO, { isRead: true })
    return [conversation]
  })
  return { page: { ...data, conversations }, ids: data.conversations.map(({ id }) => id), faults }
}
