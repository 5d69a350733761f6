// How a company's tool server offers its customers' conversations: three tools say in their listing, under this name,
// what they do.
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { z } from 'zod'

export const SUPPORT = 'quorvane/support'

const sourceStatusSchema = z.object({
  value: z.string().min(1).max(200),
  label: z.string().max(200).optional(),
  category: z.string().max(40),
})
type SourceStatus = z.output<typeof sourceStatusSchema>

const offerSchema = z.discriminatedUnion('does', [
  /** Takes {cursor?} and answers a page of what changed since; or {conversation}, the id of one. */
  z.object({ does: z.literal('list') }),
  /** Takes {conversation, content} and answers as an operation does. */
  z.object({ does: z.literal('reply'), maxLength: z.int().min(1).max(20_000).default(5000) }),
  /** Takes {conversation, status}. */
  z.object({ does: z.literal('set_status'), statuses: z.array(sourceStatusSchema).min(1).max(50) }),
])
type Offer = z.output<typeof offerSchema>
type Offered<Does extends Offer['does']> = Extract<Offer, { does: Does }> & { tool: string }

export interface SupportTools {
  list: Offered<'list'>
  reply?: Offered<'reply'>
  setStatus?: Offered<'set_status'>
}

/** None when the server has no conversations to offer. */
export function supportToolsOf(tools: Tool[]): SupportTools | null {
  const offers = tools.flatMap(({ name, _meta }) => {
    const { data } = offerSchema.safeParse(_meta?.[SUPPORT])
    return data ? [{ ...data, tool: name }] : []
  })
  const find = <Does extends Offer['does']>(does: Does) =>
    offers.find(offer => offer.does === does) as Offered<Does> | undefined
  const list = find('list')
  return list ? { list, reply: find('reply'), setStatus: find('set_status') } : null
}

const MOST_MESSAGES = 1000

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
        author: text(40),
        content: text(100_000),
        at: z.iso.datetime({ offset: true }).transform(at => new Date(at).toISOString()),
      }),
    )
    .transform(latestOf),
})
export type SourceConversation = z.output<typeof conversationSchema>

export const pageSchema = z.object({
  conversations: z.array(conversationSchema).max(200),
  /** From which the next call goes on, also after the last page. */
  cursor: z.string().max(2000).nullish(),
  more: z.boolean().nullish().transform(Boolean),
})
export type ConversationPage = z.output<typeof pageSchema>
