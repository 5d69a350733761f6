// As much of Gmail's IMAP as reading letters needs.
import { type AddressInfo, createServer, type Socket } from 'node:net'
import { isIn, searched } from './search.ts'
import { type Kept, partOf, quoted, sectionOf, structureOf } from './stored-letter.ts'

interface Folder {
  name: string
  use: string
  /** Each folder has numbers of its own. */
  from: number
  holds(letter: Kept): boolean
}

const FOLDERS: Folder[] = [
  { name: 'INBOX', use: '', from: 0, holds: ({ labels }) => labels.includes('\\Inbox') },
  { name: '[Gmail]/All Mail', use: ' \\All', from: 0, holds: () => true },
  { name: '[Gmail]/Sent Mail', use: ' \\Sent', from: 5000, holds: ({ labels }) => labels.includes('\\Sent') },
]

export async function startImap(letters: Kept[], password: string) {
  const control = {
    commands: [] as string[],
    /** What it says, once, to the next command that matches, in place of its true answer or besides. */
    faults: [] as { on: RegExp; says(answer: string[]): string[] }[],
    /** Another `current` one says that all letters have new numbers. */
    numbering: { current: 1, before: 0 },
    /** Folders that the founder shows no other program. */
    hidden: new Set<string>(),
  }
  const sockets = new Set<Socket>()
  const server = createServer(socket => {
    sockets.add(socket)
    socket.on('error', () => {})
    socket.write('* OK [CAPABILITY IMAP4rev1 SPECIAL-USE X-GM-EXT-1] Ready\r\n')
    const open = { folder: FOLDERS[0]! }
    let rest = ''
    socket.on('data', data => {
      const lines = (rest + data).split('\r\n')
      rest = lines.pop()!
      for (const line of lines) {
        const [tag = '', ...words] = line.split(' ')
        const command = words.join(' ')
        control.commands.push(command)
        const at = control.faults.findIndex(({ on }) => on.test(command))
        const truth = answer(command, open)
        const said = at < 0 ? truth : control.faults.splice(at, 1)[0]!.says(truth)
        socket.write(`${said.join('\r\n').replace(/(?<=^|\r\n)TAG(?= [A-Z]+[^\r]*$)/, tag)}\r\n`, 'latin1')
      }
    })
  })

  function answer(command: string, open: { folder: Folder }): string[] {
    const ok = 'TAG OK Done'
    if (/^LOGIN/.test(command) && !command.includes(password))
      return ['TAG NO [AUTHENTICATIONFAILED] Invalid credentials']
    if (/^CAPABILITY/.test(command)) return ['* CAPABILITY IMAP4rev1 SPECIAL-USE X-GM-EXT-1', ok]
    const folders = FOLDERS.filter(({ name }) => !control.hidden.has(name))
    if (/^(LIST|LSUB) "" "?\*/.test(command))
      return [...folders.map(({ name, use }) => `* LIST (\\HasNoChildren${use}) "/" "${name}"`), ok]
    if (/^(SELECT|EXAMINE)/.test(command))
      open.folder = folders.find(({ name }) => command.includes(name)) ?? FOLDERS[0]!
    const { from, holds } = open.folder
    const inside = letters
      .filter(holds)
      .map(letter => ({ letter, uid: from + letter.number - control.numbering.before }))
    const last = inside.at(-1)?.uid ?? 0
    if (/^(SELECT|EXAMINE)/.test(command))
      return [
        `* ${inside.length} EXISTS`,
        `* OK [UIDVALIDITY ${control.numbering.current}${FOLDERS.indexOf(open.folder)}] Valid`,
        `* OK [UIDNEXT ${last + 1}] Next`,
        'TAG OK [READ-ONLY] Done',
      ]
    if (/^UID SEARCH/.test(command)) {
      const isWanted = searched(command.slice(11), last)
      const found = inside.filter(({ letter, uid }) => isWanted(letter, uid))
      return [`* SEARCH ${found.map(({ uid }) => uid).join(' ')}`, ok]
    }
    const [, set, asked = ''] = /^UID FETCH (\S+) (.*)/.exec(command) ?? []
    if (!set) return [ok]
    return [
      ...inside.flatMap(({ letter, uid }, at) =>
        isIn(set, uid, last) ? `* ${at + 1} FETCH (UID ${uid} ${told(letter, asked)})` : [],
      ),
      ok,
    ]
  }

  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    control,
    address: `imap://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      for (const socket of sockets) socket.destroy()
      await new Promise(done => server.close(done))
    },
  }
}

const people = (line = '') => {
  const all = [...line.matchAll(/(?:"?([^"<,]*?)"?\s*<)?([^\s,<>]+)@([^\s,<>]+)/g)].map(
    ([, name, user, host]) => `(${quoted(name || undefined)} NIL ${quoted(user)} ${quoted(host)})`,
  )
  return all.length ? `(${all.join('')})` : 'NIL'
}

function envelopeOf({ from, sender = from, 'reply-to': replies = from, ...head }: Kept['head']) {
  const everybody = [from, sender, replies, head.to, head.cc, head.bcc].map(people).join(' ')
  return `(${quoted(head.date)} ${quoted(head.subject)} ${everybody} ${quoted(head['in-reply-to'])} ${quoted(head['message-id'])})`
}

function momentOf(at: Date) {
  const [, day, month, year, time] = /, (\d+) (\w+) (\d+) ([\d:]+)/.exec(at.toUTCString())!
  return `"${day}-${month}-${year} ${time} +0000"`
}

function told({ number, thread, at, raw, labels, head }: Kept, asked: string): string {
  const simple: Record<string, () => string> = {
    FLAGS: () => (labels.includes('\\Draft') ? '(\\Draft)' : '()'),
    INTERNALDATE: () => momentOf(at),
    'RFC822.SIZE': () => String(raw.length),
    'X-GM-MSGID': () => String(number),
    'X-GM-THRID': () => thread,
    'X-GM-LABELS': () => `(${labels.map(quoted).join(' ')})`,
    ENVELOPE: () => envelopeOf(head),
    BODYSTRUCTURE: () => structureOf(partOf(raw)),
  }
  const items = asked.replace(/BODY(\.PEEK)?\[[^\]]*\](<[^>]*>)?/gi, '').match(/[A-Z][\w.-]*/gi) ?? []
  const parts = [...asked.matchAll(/BODY(?:\.PEEK)?\[([^\]]*)\](?:<(\d+)\.(\d+)>)?/gi)].map(
    ([, section = '', from, length]) => {
      const whole = sectionOf(raw, section)
      const words = from ? whole.slice(Number(from), Number(from) + Number(length)) : whole
      return `BODY[${section}]${from ? `<${from}>` : ''} {${words.length}}\r\n${words}`
    },
  )
  return [...items.flatMap(item => (simple[item] ? `${item} ${simple[item]()}` : [])), ...parts].join(' ')
}
