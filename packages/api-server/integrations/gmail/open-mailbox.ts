// Opens the founder's mailbox to be read. Nothing in it changes, also not what counts as read.
import { ImapFlow } from 'imapflow'
import type { Means } from '../../means.ts'
import { Refusal } from '../../refusal.ts'
import { type MailboxAccess, mailboxAccess, passwordWithdrawn } from '../gmail-connection.ts'
import { noticeFor } from '../notice.ts'

export interface Mailbox {
  address: string
  /** Those that together hold what came and what was sent. */
  folders: string[]
  /** What fails here is told as a refusal. */
  read<Found>(look: (client: ImapFlow) => Promise<Found>): Promise<Found>
}

/** Whoever is let in, and can't read some letter there, says nothing against the connection. */
export const withMailbox = async <Result>(
  services: Means,
  workspaceId: string,
  work: (mailbox: Mailbox) => Promise<Result>,
): Promise<Result> => {
  const access = mailboxAccess(services, workspaceId)
  const notice = noticeFor(services, access.row)
  let isIn = false
  try {
    return await openInbox(services, access, mailbox => {
      isIn = true
      return work(mailbox)
    })
  } finally {
    notice(isIn)
  }
}

export async function openInbox<Result>(
  services: Means,
  { user, pass }: MailboxAccess,
  work: (mailbox: Mailbox) => Promise<Result>,
): Promise<Result> {
  const { hostname, port, protocol } = new URL(services.gmail.inbox)
  const client = new ImapFlow({
    host: hostname,
    port: Number(port),
    secure: protocol === 'imaps:',
    auth: { user, pass },
    logger: false,
    connectionTimeout: 15_000,
    greetingTimeout: 15_000,
    socketTimeout: 60_000,
  })
  // It also tells of what the call under way fails with.
  client.on('error', () => {})
  const read: Mailbox['read'] = look =>
    look(client).catch(cause => {
      if (isRefused(cause)) throw passwordWithdrawn()
      throw new Refusal('CONFLICT', 'Gmail could not be read. Try again in a while.')
    })
  try {
    const folders = await read(async () => {
      await client.connect()
      return foldersOf(client)
    })
    return await work({ address: user, folders, read })
  } finally {
    client.close()
  }
}

/** Gmail has one for all letters, which founders may hide from other programs. */
async function foldersOf(client: ImapFlow): Promise<string[]> {
  const boxes = await client.list()
  const find = (use: string) => boxes.find(({ specialUse }) => specialUse === use)?.path
  const all = find('\\All')
  return all ? [all] : ['INBOX', find('\\Sent') ?? []].flat()
}

/** It may also say that it can't tell at the moment, or that too many programs read it at once. */
const FOR_NOW = /\b(UNAVAILABLE|INUSE|LIMIT|THROTTLED|OVERQUOTA)\b|too many|try again/i

function isRefused(cause: unknown): boolean {
  const { authenticationFailed = false, response = '' } = cause as {
    authenticationFailed?: boolean
    response?: string
  }
  return authenticationFailed && !FOR_NOW.test(response)
}
