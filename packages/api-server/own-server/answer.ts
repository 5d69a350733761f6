import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import { isProof, proofOf } from './key.ts'

/** Connections of programs that can read the data folder: the founder's own application. */
const own = new WeakSet<Socket>()

export const isOwnApplication = (request: IncomingMessage) => own.has(request.socket)

export function answerProof(key: string, request: IncomingMessage, response: ServerResponse) {
  const { searchParams } = new URL(request.url!, 'http://127.0.0.1')
  const nonce = searchParams.get('nonce') ?? ''
  const port = request.socket.localPort!
  if (isProof(searchParams.get('proof'), key, 'application', nonce, port)) own.add(request.socket)
  const proof = /^[0-9a-f]{64}$/.test(nonce) ? proofOf(key, 'server', nonce, port) : ''
  response.writeHead(proof ? 200 : 400, { 'content-type': 'text/plain', 'content-length': proof.length })
  response.end(proof)
}
