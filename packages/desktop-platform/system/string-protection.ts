// The system's keychain holds one random key; AES-256-GCM does the rest. Without a keychain an installed application
// refuses to keep anything. A development build may use a key file, so that it runs on a bare machine.
import crypto from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { StringProtection } from '../platform.ts'
import { setAside } from './damaged-file.ts'

const KEY_BYTES = 32
const KEYCHAIN = 1
const KEY_FILE = 2
type Source = typeof KEYCHAIN | typeof KEY_FILE

export interface StringProtectionSettings {
  name: string
  /** Where a development build may keep its key; none in an installed application. */
  keyFolder(): string | undefined
}

export function createStringProtection({ name, keyFolder }: StringProtectionSettings): StringProtection {
  let fromKeychain: Promise<Buffer> | undefined
  let warned = false

  async function readKeychain(): Promise<Buffer> {
    const { AsyncEntry } = await import('@napi-rs/keyring')
    // On Linux the default would fall back to the kernel's keys, which a restart wipes.
    const entry = new AsyncEntry(name, 'string-encryption', { linux: { store: 'secret-service' } })
    const held = await entry.getPassword()
    if (held) return Buffer.from(held, 'base64')
    const key = crypto.randomBytes(32)
    await entry.setPassword(key.toString('base64'))
    return key
  }

  function readKeyFile(folder: string): Buffer {
    const file = path.join(folder, 'development-key')
    if (existsSync(file)) {
      const key = readFileSync(file)
      if (key.length === KEY_BYTES) return key
      setAside(file, 'The key of this development build')
    }
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    const key = crypto.randomBytes(KEY_BYTES)
    const temporary = `${file}.${crypto.randomUUID()}.tmp`
    writeFileSync(temporary, key, { mode: 0o600, flag: 'wx', flush: true })
    renameSync(temporary, file)
    return key
  }

  async function keyOf(source: Source): Promise<Buffer> {
    if (source === KEYCHAIN) {
      fromKeychain ??= readKeychain()
      fromKeychain.catch(() => {
        // It may be unlocked later.
        fromKeychain = undefined
      })
      return fromKeychain
    }
    const folder = keyFolder()
    if (!folder) throw new Error('This was kept by a development build.')
    return readKeyFile(folder)
  }

  async function presentSource(): Promise<Source | null> {
    try {
      await keyOf(KEYCHAIN)
      return KEYCHAIN
    } catch {
      if (!keyFolder()) return null
      if (!warned) console.warn('[desktop] No keychain answers: this development build uses a key file.')
      warned = true
      return KEY_FILE
    }
  }

  return {
    available: async () => (await presentSource()) !== null,
    async encrypt(text) {
      const source = await presentSource()
      if (!source) throw new Error('The system keychain is locked or missing.')
      const iv = crypto.randomBytes(12)
      const cipher = crypto.createCipheriv('aes-256-gcm', await keyOf(source), iv)
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([Buffer.from([source]), iv, cipher.getAuthTag(), sealed])
    },
    async decrypt(bytes) {
      const source = bytes[0]
      if ((source !== KEYCHAIN && source !== KEY_FILE) || bytes.length < 29)
        throw new Error('This is not encrypted text of the application.')
      const decipher = crypto.createDecipheriv('aes-256-gcm', await keyOf(source), bytes.subarray(1, 13))
      decipher.setAuthTag(bytes.subarray(13, 29))
      return Buffer.concat([decipher.update(bytes.subarray(29)), decipher.final()]).toString('utf8')
    },
  }
}
