// While Quorvane is stopped, any program of this machine can take its port, and a browser would hand it the founder's
// session. So a page that stays open sends nothing before whoever answers has proven to be the server that it came from.
import { desktopBridge } from './desktop.ts'
import { API_URL } from './server-address.ts'

interface Pass {
  /** By which the server finds the key again. */
  page: string
  key: CryptoKey
}

const HMAC = { name: 'HMAC', hash: 'SHA-256' }
const encode = (text: string) => new TextEncoder().encode(text)

let pass: Pass | null = null
let proving: Promise<void> | null = null
let isConnected = false

/** While the page's live connection stands, it leads to the server that has proven itself. */
export const liveConnection = {
  onOpen() {
    isConnected = true
  },
  onClose() {
    isConnected = false
  },
}

async function ask(address: string): Promise<string[]> {
  const answer = await fetch(address, { credentials: 'omit', cache: 'no-store' })
  if (!answer.ok) throw new Error('The server gave no proof.')
  return (await answer.text()).split(' ')
}

async function prove() {
  if (!pass) {
    // The page itself has only just come from there.
    const [page = '', key = ''] = await ask(`${API_URL}/own-server`)
    pass = { page, key: await crypto.subtle.importKey('raw', encode(key), HMAC, false, ['verify']) }
    return
  }
  const nonce = crypto.randomUUID()
  const [proof = ''] = await ask(`/own-server?page=${pass.page}&nonce=${nonce}`)
  const bytes = Uint8Array.from(proof.match(/../g) ?? [], byte => Number.parseInt(byte, 16))
  if (!(await crypto.subtle.verify(HMAC, pass.key, bytes, encode(nonce))))
    throw new Error('Another program answers in the place of Quorvane’s server.')
}

/** Fails as long as the page's own server doesn't answer. The desktop application looks for itself. */
export async function requireOwnServer(): Promise<void> {
  if (desktopBridge() || isConnected) return
  proving ??= prove().finally(() => {
    proving = null
  })
  await proving
}

/** For whatever carries the session. */
export const fetchOwn: typeof fetch = async (...request) => {
  await requireOwnServer()
  return fetch(...request)
}
