import { createHmac } from 'node:crypto'

const KEY = 'key-of-this-page'

/** What the server of a plain browser's page answers when it is to prove itself; none to any other question. */
export function answerProof(address: string): Response | null {
  const { pathname, searchParams } = new URL(address, window.location.origin)
  if (!pathname.endsWith('/own-server')) return null
  const nonce = searchParams.get('nonce')
  return new Response(nonce ? createHmac('sha256', KEY).update(nonce).digest('hex') : `page ${KEY}`)
}
