// The founder's mailbox as a support source. It knows no statuses: its cases close here.
import type { ConnectionRow } from '../integrations/connection.ts'
import { withMailbox } from '../integrations/gmail/open-mailbox.ts'
import { threadOf, threadsSince } from '../integrations/gmail/threads.ts'
import { newMessageId, openMailbox } from '../integrations/gmail-connection.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import type { SupportSource } from './support-source.ts'

export const withMailboxSource = <Result>(
  services: Means,
  { workspace_id }: ConnectionRow,
  work: (source: SupportSource) => Promise<Result>,
): Promise<Result> =>
  withMailbox(services, workspace_id, mailbox =>
    work({
      can: { reply: { maxLength: 20_000 }, statuses: [] },
      page: cursor => threadsSince(mailbox, cursor, services.store.now()),
      async conversation(id) {
        const thread = await threadOf(mailbox, id)
        if (!thread) throw new Refusal('NOT_FOUND', 'The mailbox no longer has this conversation.')
        return thread
      },
      async carryOut({ customer, subject, messages }, command) {
        if (command.kind !== 'send_reply')
          throw new Refusal('PRECONDITION_FAILED', 'A mailbox has no statuses. Close the case in Quorvane.')
        const outbox = await openMailbox(services, workspace_id)
        try {
          await outbox.send({
            to: customer,
            subject: /^re:/i.test(subject) ? subject : `Re: ${subject}`,
            text: command.content,
            answers: messages.findLast(({ id }) => id.startsWith('<'))?.id ?? null,
            messageId: newMessageId(mailbox.address),
          })
          return { reply: { status: 'applied' } }
        } catch (cause) {
          if (cause instanceof Refusal) throw cause
          return { reply: null, fault: 'gave no answer' }
        }
      },
    }),
  )
