// As much of a mailbox as reading letters needs: every search finds all of them, as a loose server would.
import { type AddressInfo, createServer, type Socket } from 'node:net'

export interface StoredLetter {
  from: string
  messageId: string
  at: Date
  text: string
  /** Its headers and parts, where it isn't plain text. */
  source?: string
}

export async function startInbox(password: string) {
  const letters: StoredLetter[] = []
  const commands: string[] = []
  const sockets = new Set<Socket>()
  const server = createServer(socket => {
    sockets.add(socket)
    socket.on('error', () => {})
    socket.write('* OK [CAPABILITY IMAP4rev1] Ready\r\n')
    let rest = ''
    socket.on('data', data => {
      const lines = (rest + data).split('\r\n')
      rest = lines.pop()!
      for (const line of lines) {
        const [tag = '', ...words] = line.split(' ')
        commands.push(words.join(' '))
        socket.write(`${answer(words.join(' ')).join('\r\n')}\r\n`.replace('TAG', tag))
      }
    })
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))

  function answer(command: string): string[] {
    if (/^LOGIN/.test(command) && !command.includes(password))
      return ['TAG NO [AUTHENTICATIONFAILED] Invalid credentials']
    const ok = 'TAG OK Done'
    if (/^CAPABILITY/.test(command)) return ['* CAPABILITY IMAP4rev1', ok]
    if (/^(LIST|LSUB) "" "?\*/.test(command)) return ['* LIST (\\HasNoChildren) "/" INBOX', ok]
    if (/^(SELECT|EXAMINE)/.test(command))
      return [`* ${letters.length} EXISTS`, '* OK [UIDVALIDITY 1] Valid', 'TAG OK [READ-ONLY] Done']
    if (/^UID SEARCH/.test(command)) return [`* SEARCH ${letters.map((_, at) => at + 1).join(' ')}`, ok]
    const asked = /^UID FETCH (\S+) /.exec(command)?.[1]
    return asked ? [...letters.flatMap((letter, at) => fetched(letter, at + 1, command, asked)), ok] : [ok]
  }
  return {
    letters,
    commands,
    address: `imap://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      for (const socket of sockets) socket.destroy()
      await new Promise(done => server.close(done))
    },
  }
}

function fetched(
  { from, messageId, at, text, source: whole }: StoredLetter,
  uid: number,
  command: string,
  asked: string,
) {
  if (command.includes('ENVELOPE')) {
    const [name, host] = from.split('@')
    const person = `((NIL NIL "${name}" "${host}"))`
    const envelope = `(NIL "Re: Berths" ${person} ${person} ${person} NIL NIL NIL NIL "${messageId}")`
    const [day, time] = at.toISOString().split(/[T.]/) as [string, string]
    const month = at.toLocaleString('en-US', { month: 'short', timeZone: 'UTC' })
    const date = `${day.slice(8)}-${month}-${day.slice(0, 4)} ${time} +0000`
    return [`* ${uid} FETCH (UID ${uid} INTERNALDATE "${date}" ENVELOPE ${envelope})`]
  }
  if (asked !== String(uid)) return []
  const source =
    whole ??
    `From: ${from}\r\nContent-Type: text/plain; charset=utf-8\r\n\r\n${text.replaceAll('\n', '\r\n')}`
  return [`* ${uid} FETCH (UID ${uid} BODY[]<0> {${Buffer.byteLength(source)}}\r\n${source})`]
}
