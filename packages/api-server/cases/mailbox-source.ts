// The founder's mailbox as a support source. It knows no statuses: its cases close here.
import { DAY_MS } from '@quorvane/operating-contracts'
import type { ConnectionRow } from '../integrations/connection.ts'
import { readNews } from '../integrations/gmail/news.ts'
import { withMailbox } from '../integrations/gmail/open-mailbox.ts'
import { newMessageId, openMailbox } from '../integrations/gmail-connection.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { mailboxRecord } from './mailbox-record.ts'
import { readTalks } from './mailbox-talks.ts'
import { findNoCases } from './no-cases.ts'
import type { SupportSource } from './support-source.ts'

/** How much of the past comes in when a mailbox is first read. */
const DAYS_BACK = 30

export const withMailboxSource = <Result>(
  services: Means,
  { connection: { workspace_id: workspaceId }, address }: { connection: ConnectionRow; address: string },
  work: (source: SupportSource) => Promise<Result>,
): Promise<Result> =>
  withMailbox(services, workspaceId, mailbox => {
    const { store } = services
    const place = { workspaceId, source: address }
    const record = mailboxRecord(store, place)
    return work({
      can: { reply: { maxLength: 20_000 }, statuses: [] },
      async page(cursor) {
        const since = new Date(store.now().getTime() - DAYS_BACK * DAY_MS)
        const { letters, ...page } = await readNews(mailbox, cursor, since)
        const touched = letters.filter(({ by, isBounce }) => by !== 'machine' || isBounce)
        const threads = new Set(touched.map(({ thread }) => thread))
        const conversations = await readTalks(mailbox, record, threads, touched)
        return { ...page, conversations, noCases: page.more ? [] : await findNoCases(mailbox, store, place) }
      },
      async conversation(id) {
        const threads = record.talk(id)?.threads ?? []
        const talk = (await readTalks(mailbox, record, threads)).find(one => one.id === id)
        if (!talk) throw new Refusal('NOT_FOUND', 'The mailbox no longer has this conversation.')
        return talk
      },
      async carryOut({ customer, subject, messages }, command) {
        if (command.kind !== 'send_reply')
          throw new Refusal('PRECONDITION_FAILED', 'A mailbox has no statuses. Close the case in Quorvane.')
        const outbox = await openMailbox(services, workspaceId)
        try {
          await outbox.send({
            to: customer,
            subject: /^re:/i.test(subject) ? subject : `Re: ${subject}`,
            text: command.content,
            answers: messages.findLast(({ id, writer }) => !writer && id.startsWith('<'))?.id ?? null,
            messageId: newMessageId(mailbox.address),
          })
          return { reply: { status: 'applied' } }
        } catch (cause) {
          if (cause instanceof Refusal) throw cause
          return { reply: null, fault: 'gave no answer' }
        }
      },
    })
  })
