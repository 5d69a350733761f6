// A certificate for this run alone. The browser accepts it by the digest of its key, so it needs no authority, no
// names and no file on disk; what is left of X.509 is small enough to write here.
import crypto from 'node:crypto'

const der = (tag: number, ...parts: Uint8Array[]): Buffer => {
  const content = Buffer.concat(parts)
  const size = content.length
  const length = size < 128 ? [size] : size < 256 ? [0x81, size] : [0x82, size >> 8, size & 255]
  return Buffer.concat([Buffer.from([tag, ...length]), content])
}
const sequence = (...parts: Uint8Array[]) => der(0x30, ...parts)
const time = (date: Date) => der(0x17, Buffer.from(`${date.toISOString().replace(/\D/g, '').slice(2, 14)}Z`))

const COMMON_NAME = Buffer.from([0x06, 3, 0x55, 0x04, 0x03])
const ECDSA_WITH_SHA256 = Buffer.from([0x06, 8, 0x2a, 0x86, 0x48, 0xce, 0x3d, 0x04, 0x03, 0x02])
const DAY = 86_400_000

export interface Certificate {
  key: string
  cert: string
  /** What the browser compares: Base64 SHA-256 of the public key. */
  pin: string
}

export function createCertificate(): Certificate {
  const now = Date.now()
  const { privateKey, publicKey } = crypto.generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const spki = publicKey.export({ type: 'spki', format: 'der' })
  const algorithm = sequence(ECDSA_WITH_SHA256)
  const name = sequence(der(0x31, sequence(COMMON_NAME, der(0x0c, Buffer.from('Quorvane')))))
  const serial = Buffer.concat([Buffer.from([1]), crypto.randomBytes(15)])
  const body = sequence(
    der(0xa0, der(0x02, Buffer.from([2]))),
    der(0x02, serial),
    algorithm,
    name,
    sequence(time(new Date(now - DAY)), time(new Date(now + 3650 * DAY))),
    name,
    spki,
  )
  const signature = crypto.sign('sha256', body, privateKey)
  const cert = sequence(body, algorithm, der(0x03, Buffer.from([0]), signature))
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }) as string,
    cert: `-----BEGIN CERTIFICATE-----\n${cert.toString('base64').replace(/.{64}/g, '$&\n')}\n-----END CERTIFICATE-----\n`,
    pin: crypto.createHash('sha256').update(spki).digest('base64'),
  }
}
