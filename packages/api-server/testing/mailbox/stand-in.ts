// A mailbox as Gmail keeps it: what is sent through it stands in its threads beside what came, and letters can be
// deleted. Tests say what arrives, and how the way to it fails.
import type { AddressInfo, Socket } from 'node:net'
import { buffer } from 'node:stream/consumers'
import PostalMime, { decodeWords } from 'postal-mime'
import { SMTPServer } from 'smtp-server'
import { startImap } from './imap.ts'
import { type Kept, partOf } from './stored-letter.ts'

export interface Written {
  from: string
  text?: string
  subject?: string
  to?: string
  /** The letter that it answers. */
  answers?: Kept
  id?: string
  at?: Date
  /** Gmail also groups what answers nothing, such as what a form sends. */
  thread?: string
  /** More lines of its head. */
  head?: string[]
  /** The lines that tell of its parts, and these, where it isn't plain text. */
  source?: string | Buffer
  isDraft?: boolean
}

/** As its reader sees it, however its letters stand in the head. */
const bare = (subject = '') =>
  decodeWords(Buffer.from(subject, 'latin1').toString())
    .replace(/^((re|fwd?)\s*:\s*)+/i, '')
    .toLowerCase()
const asBytes = (text: string | Buffer) => Buffer.from(text).toString('latin1')

export async function startMailbox({
  own = 'ada@harbour.example',
  password = 'abcd',
  now = () => new Date(),
} = {}) {
  const letters: Kept[] = []
  /** Gmail still knows to which thread a letter belonged that lies in the bin. */
  const known: Kept[] = []
  const sent: { to: string[]; subject: string; text: string; answers: string | undefined }[] = []
  const way = { refusal: null as Error | null, hangsUp: false }

  function keep(raw: string, labels: string[], { at = now(), thread }: { at?: Date; thread?: string } = {}) {
    const { head } = partOf(raw)
    const named = `${head['in-reply-to']} ${head.references}`
    const before = known.findLast(
      one => named.includes(one.head['message-id']!) && bare(one.head.subject) === bare(head.subject),
    )
    const number = known.length + 1
    const kept = { number, thread: thread ?? before?.thread ?? String(1000 + number), at, raw, labels, head }
    known.push(kept)
    letters.push(kept)
    return kept
  }

  /** What somebody wrote to the founder or, with the founder's address as its writer, what was written in Gmail. */
  function write({
    from,
    text = '',
    subject = 'Berths',
    to = own,
    answers,
    id,
    head = [],
    ...more
  }: Written) {
    const parent = answers?.head['message-id']
    const lines = [
      `From: ${from}`,
      `To: ${to}`,
      `Subject: ${subject}`,
      `Message-ID: ${id ?? `<${known.length + 1}@letters.example>`}`,
      ...(parent ? [`In-Reply-To: ${parent}`, `References: ${parent}`] : []),
      ...head,
    ]
    const source =
      more.source ?? `Content-Type: text/plain; charset=utf-8\r\n\r\n${text.replaceAll('\n', '\r\n')}`
    const labels = more.isDraft
      ? ['\\Draft']
      : [...(from.includes(own) ? ['\\Sent'] : []), ...(to.includes(own) ? ['\\Inbox'] : [])]
    return keep(`${asBytes(lines.join('\r\n'))}\r\n${asBytes(source)}`, labels, more)
  }

  const outbox = new SMTPServer({
    hideSTARTTLS: true,
    allowInsecureAuth: true,
    onAuth: (_, __, done) => done(null, { user: 'ada' }),
    onData: (stream, { envelope }, done) =>
      void buffer(stream).then(async bytes => {
        const { connections } = outbox as unknown as { connections: Set<{ _socket: Socket }> }
        if (way.hangsUp) return connections.forEach(({ _socket }) => void _socket.destroy())
        if (way.refusal) return done(way.refusal)
        const { head } = keep(asBytes(bytes), ['\\Sent'])
        const { text = '', subject = '' } = await PostalMime.parse(bytes)
        const to = envelope.rcptTo.map(({ address }) => address)
        sent.push({ to, subject, text: text.trim(), answers: head['in-reply-to'] })
        done()
      }),
  })
  outbox.on('error', () => {})
  await new Promise<void>(done => outbox.listen(0, '127.0.0.1', done))
  const inbox = await startImap(letters, password)

  return {
    letters,
    sent,
    way,
    write,
    /** As Apple Mail and Outlook delete single letters, and as Gmail deletes whole talks. */
    deletes(...gone: Kept[]) {
      for (const one of gone) letters.splice(letters.indexOf(one), 1)
    },
    empty() {
      letters.length = 0
      known.length = 0
      sent.length = 0
      Object.assign(way, { refusal: null, hangsUp: false })
      inbox.control.hidden.clear()
      Object.assign(inbox.control.numbering, { current: 1, before: 0 })
    },
    ...inbox.control,
    gmail: {
      outbox: `smtp://127.0.0.1:${(outbox.server.address() as AddressInfo).port}`,
      inbox: inbox.address,
    },
    async close() {
      await inbox.close()
      await new Promise<void>(done => outbox.close(done))
    },
  }
}

export type Mailbox = Awaited<ReturnType<typeof startMailbox>>
