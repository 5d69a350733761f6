// The founder's mailbox, by an app password that Google makes for Quorvane and can take back.
import { randomUUID } from 'node:crypto'
import type { Transporter } from 'nodemailer'
import { z } from 'zod'
import type { Means } from '../means.ts'
import { KeyRefused, Refusal } from '../refusal.ts'
import { sha256 } from '../store/canonical-json.ts'
import type { Store } from '../store/store.ts'
import { inWorkspaceById } from '../trpc.ts'
import {
  type ConnectionRow,
  checkOf,
  connectionRecord,
  connectionsOf,
  putConnection,
  secretOf,
} from './connection.ts'
import { oneAddress } from './gmail/email-address.ts'
import { noticeFor, noticing } from './notice.ts'
import { removalOf } from './only-connection.ts'
import type { GmailConnection } from './records.ts'

export const GMAIL = { outbox: 'smtps://smtp.gmail.com:465', inbox: 'imaps://imap.gmail.com:993' }

const KIND = 'gmail'

export const mailboxOf = ({ configuration }: ConnectionRow) =>
  (JSON.parse(configuration) as { email: string }).email

export const gmailRecord = (row: ConnectionRow): GmailConnection =>
  connectionRecord(KIND, row, { email: mailboxOf(row) })

export const gmailConnections = (store: Store, workspaceId: string) =>
  connectionsOf(store, workspaceId, KIND).map(gmailRecord)

/** How cases name the mailbox that they came from. */
export const caseSourceOf = (row: ConnectionRow) => `mailto:${oneAddress(mailboxOf(row))}`

/** Until when what customers write there has become cases; none does where that is undefined. */
export const casesReadAt = (store: Store, row: ConnectionRow) =>
  store.get<{ at: string }>(
    `SELECT ifnull(last_completed_at, '') AS at FROM support_imports
     WHERE workspace_id = ? AND source = ? AND paused = 0`,
    row.workspace_id,
    caseSourceOf(row),
  )?.at

export const bringsCases = (store: Store, row: ConnectionRow) => casesReadAt(store, row) !== undefined

async function transportOf({ gmail }: Means, user: string, pass: string) {
  // Loaded with the first letter: no start should wait for it.
  const { createTransport } = await import('nodemailer')
  const { hostname, port, protocol } = new URL(gmail.outbox)
  return createTransport({
    host: hostname,
    port: Number(port),
    secure: protocol === 'smtps:',
    auth: { user, pass },
    connectionTimeout: 15_000,
    greetingTimeout: 15_000,
    socketTimeout: 60_000,
  })
}

async function signIn(transport: Transporter) {
  try {
    await transport.verify()
  } catch (cause) {
    const { code, responseCode = 0 } = cause as { code?: string; responseCode?: number }
    // With a lower number it asks for another try later.
    if (code === 'EAUTH' && responseCode >= 500)
      throw new KeyRefused('PRECONDITION_FAILED', 'Gmail refused this address and app password.')
    throw new Refusal(
      'PRECONDITION_FAILED',
      'Gmail could not be reached. Check your connection and try again.',
    )
  }
}

/** Whether letters could go out; sends none. */
export const tryOutbox = async (services: Means, { user, pass }: MailboxAccess) =>
  signIn(await transportOf(services, user, pass))

export const saveGmailConnection = inWorkspaceById
  .input(
    z.object({
      email: z
        .email('Enter the mailbox’s address.')
        .max(320)
        // However it is typed, it is the same mailbox.
        .toLowerCase()
        .meta({ examples: ['ada@example.com'] }),
      // Google shows it in four groups.
      password: z
        .string()
        .max(100)
        .transform(text => text.replace(/\s/g, '')),
    }),
  )
  .mutation(async ({ ctx, input: { email, password } }): Promise<GmailConnection> => {
    await tryOutbox(ctx, { user: email, pass: password })
    return gmailRecord(
      putConnection(
        ctx,
        { workspace_id: ctx.workspace.id, kind: KIND, slug: KIND },
        {
          configuration: { email },
          secret: password,
          revision: sha256(email),
          check: { at: ctx.store.now().toISOString(), error: null },
        },
      ),
    )
  })

export const removeGmailConnection = removalOf(KIND)

export interface Letter {
  to: string
  subject: string
  text: string
  /** The letter that it goes on from. */
  answers: string | null
  /** Its own id, by which its answers name it. */
  messageId: string
}

export const newMessageId = (from: string) => `<${randomUUID()}@${from.split('@').at(-1)}>`

export const passwordWithdrawn = () =>
  new KeyRefused('PRECONDITION_FAILED', 'Gmail refused the app password. Connect the mailbox again.')

export interface MailboxAccess {
  user: string
  pass: string
}

export const accessOf = (services: Means, row: ConnectionRow): MailboxAccess => ({
  user: mailboxOf(row),
  pass: secretOf(services, row)!,
})

/** Refused where Gmail refused the password: too many tries lock an account. */
export function mailboxAccess(services: Means, workspaceId: string) {
  const [row] = connectionsOf(services.store, workspaceId, KIND)
  if (!row)
    throw new Refusal('PRECONDITION_FAILED', 'Gmail is not connected. Connect it in the settings first.')
  if (checkOf(row).refused) throw passwordWithdrawn()
  return { row, ...accessOf(services, row) }
}

/** Signs in to the mailbox first, so that what fails until then surely sent nothing. */
export async function openMailbox(services: Means, workspaceId: string) {
  const { row, user: from, pass } = mailboxAccess(services, workspaceId)
  const transport = await transportOf(services, from, pass)
  await noticing(noticeFor(services, row), () => signIn(transport))
  return {
    /** Throws a `Refusal` only when it surely didn't go out. */
    async send({ to, subject, text, answers, messageId }: Letter): Promise<void> {
      try {
        const thread = answers ? { inReplyTo: answers, references: answers } : {}
        await transport.sendMail({
          from,
          to: { name: '', address: to },
          subject,
          text,
          messageId,
          ...thread,
        })
      } catch (cause) {
        const { responseCode, response } = cause as { responseCode?: number; response?: string }
        if (responseCode) throw new Refusal('PRECONDITION_FAILED', `Gmail refused the message: ${response}`)
        throw cause
      }
    },
  }
}
