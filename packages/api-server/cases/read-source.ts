import { answerOf } from '../integrations/tool-server/ask-once.ts'
import { pageSchema, type SourceConversation } from '../integrations/tool-server/support-tools.ts'
import { Refusal } from '../refusal.ts'
import type { OpenSource } from './support-source.ts'

/** A page of what changed since the cursor, or one conversation by its id. */
export async function readConversations(
  { server, tools }: OpenSource,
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
  return page.data
}

export async function readConversation(source: OpenSource, id: string): Promise<SourceConversation> {
  const { conversations } = await readConversations(source, { conversation: id })
  const found = conversations.find(conversation => conversation.id === id)
  if (!found) throw new Refusal('NOT_FOUND', 'The support source no longer has this conversation.')
  return found
}
