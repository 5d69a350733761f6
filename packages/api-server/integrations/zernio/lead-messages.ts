// Direct messages to somebody who may never have written.
import { handleName, isSameHandle } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { changeZernio, readZernio, type Sent, type ZernioAccess } from './ask-zernio.ts'
import { required } from './words.ts'

/**
 * The conversation that an account has with exactly this handle; the service also finds similar ones, and on some networks
 * none.
 */
export async function findConversation(
  access: ZernioAccess,
  { accountId, handle }: { accountId: string; handle: string },
): Promise<string | null> {
  const name = handleName(handle)
  if (!name) return null
  return readZernio(
    access,
    (zernio, attempt) =>
      zernio.messages.searchInboxConversations({
        ...attempt,
        query: { query: name, accountId, limit: 50 },
      }),
    ({ data = [] }) => {
      const found = data.find(({ conversation }) =>
        isSameHandle(conversation?.participantUsername ?? '', handle),
      )
      return found ? required(found.conversation?.id) : null
    },
  )
}

const named = z.string().min(1).optional().catch(undefined)
/** What the service names of a conversation that a message began, as far as it does. */
const begun = z
  .object({
    success: z.literal(true),
    data: z.object({ conversationId: named, messageId: named, participantId: named }).catch({}),
  })
  .transform(({ data }) => data)
export type Begun = z.output<typeof begun>

/** Nothing protects it from being sent twice, so it is asked for once. */
export const startConversation = (
  access: ZernioAccess,
  { accountId, handle, text }: { accountId: string; handle: string; text: string },
): Promise<Sent<Begun>> =>
  changeZernio(
    access,
    { isKeyed: false },
    (zernio, attempt) =>
      zernio.messages.createInboxConversation({
        ...attempt,
        body: { accountId, participantUsername: handleName(handle), message: text },
      }),
    begun,
  )
