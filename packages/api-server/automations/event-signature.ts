// The key of an automation's signed events is made from the server's own key, so no record holds it.
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'

export const newSalt = () => randomBytes(16).toString('hex')

export const signingKey = (serverKey: string, automationId: string, salt: string) =>
  createHmac('sha256', serverKey).update(`events ${automationId} ${salt}`).digest('hex')

export function isSigned(body: Buffer, signature: string, key: string): boolean {
  const expected = createHmac('sha256', key).update(body).digest()
  const given = /^[0-9a-f]{64}$/i.test(signature)
    ? Buffer.from(signature, 'hex')
    : Buffer.alloc(expected.length)
  return timingSafeEqual(given, expected)
}
