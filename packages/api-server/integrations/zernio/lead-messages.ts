// Direct messages to somebody who may never have written.
import { wordsSent } from './answers.ts'
import { changeZernio, readZernio, type Sent, type ZernioAccess } from './ask-zernio.ts'
import { required } from './words.ts'

/** The conversation that an account has with exactly this handle; the service also finds similar ones. */
export const findConversation = (
  access: ZernioAccess,
  { accountId, handle }: { accountId: string; handle: string },
): Promise<string | null> =>
  readZernio(
    access,
    (zernio, attempt) =>
      zernio.messages.searchInboxConversations({
        ...attempt,
        query: { query: bare(handle), accountId, limit: 50 },
      }),
    ({ data = [] }) => {
      const found = data.find(
        ({ conversation }) =>
          bare(conversation?.participantUsername ?? '').toLowerCase() === bare(handle).toLowerCase(),
      )
      return found ? required(found.conversation?.id) : null
    },
  )

/** Nothing protects it from being sent twice, so it is asked for once. */
export const startConversation = (
  access: ZernioAccess,
  { accountId, handle, text }: { accountId: string; handle: string; text: string },
): Promise<Sent> =>
  changeZernio(
    access,
    { isKeyed: false },
    (zernio, attempt) =>
      zernio.messages.createInboxConversation({
        ...attempt,
        body: { accountId, participantUsername: bare(handle), message: text },
      }),
    wordsSent,
  )

const bare = (handle: string) => handle.trim().replace(/^@/, '')
