// As much of Gmail's mailbox as reading letters needs. It finds what any sender wrote, as a loose server would.
import { type AddressInfo, createServer, type Socket } from 'node:net'

export interface StoredLetter {
  from: string
  messageId: string
  at: Date
  text: string
  /** Its headers and parts, where it isn't plain text. */
  source?: string
  subject?: string
  thread?: string
  /** Lines that tell a machine's letter. */
  headers?: string
  isDraft?: boolean
}

export async function startInbox(password: string) {
  const letters: StoredLetter[] = []
  /** Another one says that all letters have new numbers. */
  const numbering = { current: 1 }
  const commands: string[] = []
  /** What it says, once, to the next command that matches, in place of its true answer or besides. */
  const faults: { on: RegExp; says(answer: string[]): string[] }[] = []
  const sockets = new Set<Socket>()
  const server = createServer(socket => {
    sockets.add(socket)
    socket.on('error', () => {})
    socket.write('* OK [CAPABILITY IMAP4rev1 X-GM-EXT-1] Ready\r\n')
    let rest = ''
    socket.on('data', data => {
      const lines = (rest + data).split('\r\n')
      rest = lines.pop()!
      for (const line of lines) {
        const [tag = '', ...words] = line.split(' ')
        const command = words.join(' ')
        commands.push(command)
        const at = faults.findIndex(({ on }) => on.test(command))
        const said = at < 0 ? answer(command) : faults.splice(at, 1)[0]!.says(answer(command))
        socket.write(`${said.join('\r\n')}\r\n`.replace('TAG', tag))
      }
    })
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))

  function answer(command: string): string[] {
    if (/^LOGIN/.test(command) && !command.includes(password))
      return ['TAG NO [AUTHENTICATIONFAILED] Invalid credentials']
    const ok = 'TAG OK Done'
    if (/^CAPABILITY/.test(command)) return ['* CAPABILITY IMAP4rev1 X-GM-EXT-1', ok]
    if (/^(LIST|LSUB) "" "?\*/.test(command)) return ['* LIST (\\HasNoChildren) "/" INBOX', ok]
    if (/^(SELECT|EXAMINE)/.test(command))
      return [
        `* ${letters.length} EXISTS`,
        `* OK [UIDVALIDITY ${numbering.current}] Valid`,
        `* OK [UIDNEXT ${letters.length + 1}] Next`,
        'TAG OK [READ-ONLY] Done',
      ]
    if (/^UID SEARCH/.test(command)) return [`* SEARCH ${found(command).join(' ')}`, ok]
    const asked = /^UID FETCH (\S+) /.exec(command)?.[1]
    if (!asked) return [ok]
    return [...numbersIn(asked).flatMap(uid => fetched(letters[uid - 1]!, uid, command)), ok]
  }

  const numbersIn = (ranges: string) =>
    letters
      .map((_, at) => at + 1)
      .filter(uid =>
        ranges.split(',').some(range => {
          const [from, to = from] = range.split(':').map(end => (end === '*' ? letters.length : Number(end)))
          // A range goes both ways, so "9:*" finds the last letter also when there are only three.
          return uid >= Math.min(from!, to!) && uid <= Math.max(from!, to!)
        }),
      )

  function found(command: string): number[] {
    const named = (by: RegExp) => [...command.matchAll(by)].map(([, name]) => name)
    const threads = named(/X-GM-THRID "?(\d+)/g)
    const messages = named(/HEADER MESSAGE-ID "?(<[^>]+>)/g)
    const isAnybodys = !threads.length || / FROM /.test(command)
    const since = / SINCE (\S+)/.exec(command)?.[1]
    return numbersIn(/ UID (\S+)/.exec(command.slice(3))?.[1] ?? '1:*').filter(uid => {
      const letter = letters[uid - 1]!
      return (
        (messages.length
          ? messages.includes(letter.messageId)
          : isAnybodys || threads.includes(letter.thread)) &&
        (!since || letter.at >= new Date(`${since} UTC`))
      )
    })
  }

  return {
    letters,
    commands,
    faults,
    numbering,
    address: `imap://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      for (const socket of sockets) socket.destroy()
      await new Promise(done => server.close(done))
    },
  }
}

function fetched(letter: StoredLetter, uid: number, command: string) {
  const {
    from,
    messageId,
    at,
    text,
    source: whole,
    subject = 'Re: Berths',
    thread = '1',
    headers = '',
  } = letter
  if (command.includes('ENVELOPE')) {
    const [name, host] = from.split('@')
    const person = `((NIL NIL "${name}" "${host}"))`
    const envelope = `(NIL "${subject}" ${person} ${person} ${person} NIL NIL NIL NIL "${messageId}")`
    const [day, time] = at.toISOString().split(/[T.]/) as [string, string]
    const month = at.toLocaleString('en-US', { month: 'short', timeZone: 'UTC' })
    const date = `${day.slice(8)}-${month}-${day.slice(0, 4)} ${time} +0000`
    const flags = letter.isDraft ? '\\Draft' : ''
    return [
      `* ${uid} FETCH (UID ${uid} FLAGS (${flags}) X-GM-THRID ${thread} INTERNALDATE "${date}" ENVELOPE ${envelope} BODY[HEADER] {${headers.length}}\r\n${headers})`,
    ]
  }
  const source =
    whole ??
    `From: ${from}\r\nContent-Type: text/plain; charset=utf-8\r\n\r\n${text.replaceAll('\n', '\r\n')}`
  return [`* ${uid} FETCH (UID ${uid} BODY[]<0> {${Buffer.byteLength(source)}}\r\n${source})`]
}
