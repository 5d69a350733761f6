// The application's side of the proof: every connection is proven before the first request goes over it.
import { randomBytes } from 'node:crypto'
import { connect, type Socket } from 'node:net'
import type { buildConnector } from 'undici'
import { isProof, proofOf, readKey } from './key.ts'

const PATIENCE_MS = 3000
const LONGEST_ANSWER = 4096

/**
 * Asks over the connection itself, which leads to the same program until it ends. The application proves itself only
 * to a server that has done so: another program gets nothing that it could show there later.
 */
async function prove(socket: Socket, key: string, port: number): Promise<void> {
  const ask = (question: string) => {
    socket.write(`GET /own-server?${question} HTTP/1.1\r\nhost: 127.0.0.1:${port}\r\n\r\n`)
    return readAnswer(socket)
  }
  const nonce = randomBytes(32).toString('hex')
  const [proof, theirs = ''] = (await ask(`nonce=${nonce}`)).split(' ')
  if (!isProof(proof, key, 'server', nonce, port)) throw notOurs(port)
  await ask(`proof=${proofOf(key, 'application', theirs, port)}`)
}

const notOurs = (port: number) =>
  new Error(`Another program answers on port ${port}, where Quorvane’s API server should.`)

/** The body of one short answer of known length. Nothing else is on its way, since nothing else was asked. */
function readAnswer(socket: Socket): Promise<string> {
  return new Promise((resolve, reject) => {
    let text = ''
    const settle = (outcome: () => void) => {
      clearTimeout(timer)
      socket.off('data', read).off('error', fail).off('close', fail).pause()
      outcome()
    }
    const fail = () => settle(() => reject(new Error('The API server did not prove itself.')))
    const read = (piece: Buffer) => {
      text += piece.toString('latin1')
      const [head = '', body] = text.split('\r\n\r\n')
      const length = Number(/\r\ncontent-length: (\d+)/i.exec(head)?.[1] ?? Number.NaN)
      if (text.length > LONGEST_ANSWER) fail()
      else if (body !== undefined && !(body.length < length)) settle(() => resolve(body))
    }
    const timer = setTimeout(fail, PATIENCE_MS)
    socket.on('data', read).on('error', fail).on('close', fail).resume()
  })
}

const open = (port: number) =>
  new Promise<Socket>((resolve, reject) => {
    const socket = connect({ host: '127.0.0.1', port, noDelay: true })
    socket.once('connect', () => resolve(socket.off('error', reject))).once('error', reject)
  })

async function openProven(file: string, port: number): Promise<Socket> {
  const key = readKey(file)
  if (!key) throw notOurs(port)
  const socket = await open(port)
  try {
    await prove(socket, key, port)
    return socket
  } catch (cause) {
    socket.destroy()
    throw cause
  }
}

/** Opens the connections of an HTTP client that talks to the machine's own server. */
export const provenConnector =
  (file: string): buildConnector.connector =>
  ({ port }, done) => {
    openProven(file, Number(port)).then(
      socket => done(null, socket),
      cause => done(cause, null),
    )
  }

/** Whether the machine's own server answers at this port. */
export const provesItself = (file: string, port: number): Promise<boolean> =>
  openProven(file, port).then(
    socket => {
      socket.destroy()
      return true
    },
    () => false,
  )
