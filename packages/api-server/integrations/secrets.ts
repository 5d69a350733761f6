// Credentials lie sealed in the records. Their key is made from the file beside the records, which only the account
// that runs the server can read; a copied database alone opens nothing.
import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'
import { Refusal } from '../refusal.ts'

const CIPHER = 'aes-256-gcm'
const keyOf = (serverKey: string) =>
  Buffer.from(hkdfSync('sha256', Buffer.from(serverKey, 'hex'), '', 'quorvane connection secrets', 32))

/** `owner` is the record that it belongs to: moved to another one, it doesn't open. */
export function seal(serverKey: string, owner: string, secret: string): string {
  const nonce = randomBytes(12)
  const cipher = createCipheriv(CIPHER, keyOf(serverKey), nonce).setAAD(Buffer.from(owner))
  const content = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()])
  return Buffer.concat([nonce, cipher.getAuthTag(), content]).toString('base64')
}

export function unseal(serverKey: string, owner: string, sealed: string): string {
  const bytes = Buffer.from(sealed, 'base64')
  try {
    const decipher = createDecipheriv(CIPHER, keyOf(serverKey), bytes.subarray(0, 12), { authTagLength: 16 })
      .setAAD(Buffer.from(owner))
      .setAuthTag(bytes.subarray(12, 28))
    return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString('utf8')
  } catch {
    throw new Refusal('PRECONDITION_FAILED', 'The saved credentials can no longer be read. Enter them again.')
  }
}
