import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { doorHash } from '../http/door.ts'
import { isProof, pageKey, proofOf, proofToPage } from './key.ts'

/** Connections of programs that can read the data folder: the founder's own application. */
const own = new WeakSet<Socket>()

/** What each connection is to prove itself over, once: a proof that was overheard elsewhere is worth nothing. */
const asked = new WeakMap<Socket, string>()

export const isOwnApplication = (request: IncomingMessage) => own.has(request.socket)

/** Answers `nonce` with the server's proof and a nonce of its own, and takes the application's `proof` over that. */
export function answerProof(key: string, request: IncomingMessage, response: ServerResponse) {
  const { url, socket } = request
  const { searchParams } = new URL(url!, 'http://127.0.0.1')
  const nonce = searchParams.get('nonce') ?? ''
  const port = socket.localPort!
  const answer = (status: number, text = '') => {
    response.writeHead(status, { 'content-type': 'text/plain', 'content-length': text.length })
    response.end(text)
  }
  // Nobody else knows a page's door.
  const door = doorHash(request)
  if (door) return answer(200, `${door} ${pageKey(key, door, port)}`)
  const page = searchParams.get('page')
  if (page) return answer(200, proofToPage(key, page, nonce, port))
  if (/^[0-9a-f]{64}$/.test(nonce)) {
    const ours = randomBytes(32).toString('hex')
    asked.set(socket, ours)
    return answer(200, `${proofOf(key, 'server', nonce, port)} ${ours}`)
  }
  const ours = asked.get(socket)
  asked.delete(socket)
  if (!ours || !isProof(searchParams.get('proof'), key, 'application', ours, port)) return answer(400)
  own.add(socket)
  answer(200)
}
