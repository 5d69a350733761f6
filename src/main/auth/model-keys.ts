// The founder's own DeepSeek key: one per account, proved against the provider before it is kept, and never
// given back to the page. Every wait is followed by a look at whose turn it is.
import { z } from 'zod'
import { DEEPSEEK_API_URL, DEEPSEEK_KEY_PREFIX } from '../build-settings.ts'
import type { DesktopGate } from '../security/gate.ts'
import type { ProtectedTokenStore } from '../storage/protected-token-store.ts'

export type DeepSeekCredentials = ReturnType<typeof createDeepSeekCredentials>

function requireKey(value: unknown): string {
  const key = typeof value === 'string' ? value.trim() : ''
  const secret = key.startsWith(DEEPSEEK_KEY_PREFIX) ? key.slice(DEEPSEEK_KEY_PREFIX.length) : ''
  if (!/^\S+$/.test(secret) || key.length > 4096) throw new Error('Enter a valid DeepSeek API key.')
  return key
}

export function createDeepSeekCredentials(deps: {
  accountId(): string | null
  store(accountId: string): ProtectedTokenStore
  request(request: Request): Promise<Response>
}) {
  function requireAccount(expected: string) {
    if (!expected || deps.accountId() !== expected) {
      throw new Error('The account changed. Sign in and try again.')
    }
  }

  async function prove(key: string) {
    const answer = await deps
      .request(
        new Request(`${DEEPSEEK_API_URL}/models`, {
          headers: { authorization: `Bearer ${key}` },
          redirect: 'error',
          signal: AbortSignal.timeout(10_000),
        }),
      )
      .catch(() => {
        throw new Error('Could not reach DeepSeek. Try again.')
      })
    void answer.body?.cancel().catch(() => {})
    if (answer.ok) return
    throw new Error(
      answer.status === 401 || answer.status === 403
        ? 'DeepSeek rejected this API key. Check it and try again.'
        : 'DeepSeek is unavailable. Try again.',
    )
  }

  async function read(expected: string): Promise<string | null> {
    requireAccount(expected)
    const key = await deps.store(expected).read()
    requireAccount(expected)
    return key
  }

  return {
    read,

    async status(expected: string) {
      return { configured: Boolean(await read(expected)) }
    },

    async save(expected: string, value: unknown) {
      requireAccount(expected)
      const key = value === null ? null : requireKey(value)
      if (key) await prove(key)
      requireAccount(expected)
      await deps.store(expected).write(key)
      requireAccount(expected)
      return { configured: key !== null }
    },
  }
}

export function registerModelKeyIpc(gate: DesktopGate, keys: DeepSeekCredentials) {
  const account = z.string().catch('')
  // Anything but null counts as a key, and is refused as one.
  const key = z.string().nullable().catch('')
  gate.handleDesktopIpc('deepseek:status', [account], accountId => keys.status(accountId))
  gate.handleDesktopIpc('deepseek:save', [account, key], (accountId, value) => keys.save(accountId, value))
}
