import { readFile, rm } from 'node:fs/promises'
import type { StringProtection } from '@quorvane/desktop-platform'
import { unlessMissing, writePrivateFile } from './atomic-file.ts'

/**
 * One secret in one file, encrypted by the system's keychain and bound to an identity: a file written for
 * another API server or account reads as if there were none.
 */
export interface ProtectedTokenStore {
  read(): Promise<string | null>
  /** Null deletes the file. */
  write(token: string | null): Promise<void>
}

export function createProtectedTokenStore(
  strings: StringProtection,
  file: string,
  identity: string,
  earlierIdentities: () => string[] = () => [],
): ProtectedTokenStore {
  // Asked every time, so that unlocking the keychain takes effect at the next call.
  async function requireKeychain() {
    if (!(await strings.available())) throw new Error('Unlock your system keychain to sign in to Quorvane.')
  }

  return {
    async read() {
      const bytes = await unlessMissing(readFile(file))
      if (!bytes) return null
      await requireKeychain()
      const saved: unknown = JSON.parse(await strings.decrypt(bytes))
      if (typeof saved !== 'object' || saved === null) throw new Error('Saved session is invalid.')
      const { apiOrigin, token } = saved as Record<string, unknown>
      if (typeof apiOrigin !== 'string' || typeof token !== 'string') return null
      return apiOrigin === identity || earlierIdentities().includes(apiOrigin) ? token : null
    },
    async write(token) {
      if (token === null) return rm(file, { force: true })
      await requireKeychain()
      await writePrivateFile(
        file,
        await strings.encrypt(JSON.stringify({ version: 1, apiOrigin: identity, token })),
      )
    },
  }
}
