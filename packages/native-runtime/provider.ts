// What an engine's provider needs in the environment. Claude Code and Codex bring the founder's own sign-in; DeepSeek
// is reached by Claude Code with the key that the founder saved.
import { AsyncLocalStorage } from 'node:async_hooks'
import { readFile } from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import type { EngineName } from './engines/engine.ts'
import { type Environment, namesProxy, pastProxies } from './environment.ts'
import { RuntimeNotReady } from './not-ready.ts'
import type { DeepSeekKeyReader } from './runtime.ts'

const DEEPSEEK_URL = 'https://api.deepseek.com/anthropic'
const FAST_MODEL = 'deepseek-flash'

const account = new AsyncLocalStorage<string | null>()
let reader: DeepSeekKeyReader | undefined
let address = DEEPSEEK_URL

/** Keys are read through this one function, at the moment a turn needs them, and go to this one address. */
export function setDeepSeekKeyReader(next: DeepSeekKeyReader, url = DEEPSEEK_URL) {
  reader = next
  address = url
}

/** While `run` works, `providerEnvironment` reads this account's key. */
export const withDeepSeekAccount = <T>(accountId: string | null, run: () => T): T =>
  account.run(accountId, run)

/** What the founder's own settings of Claude Code put into its environment. */
async function claudeSettings(): Promise<Environment> {
  const folder = process.env.CLAUDE_CONFIG_DIR || path.join(os.homedir(), '.claude')
  const text = readFile(path.join(folder, 'settings.json'), 'utf8')
  return text.then(settings => JSON.parse(settings).env ?? {}).catch(() => ({}))
}

/** Wins over every other variable. An agent's commands could read the key: a run gets this through `withholdKey`. */
export async function providerEnvironment(engine: EngineName): Promise<Environment> {
  // It asks a Mac or Windows for its proxy, and would ask that one for our tools.
  if (engine === 'codex') return pastProxies()
  if (engine === 'claude') {
    const own = await claudeSettings()
    return namesProxy(own) ? pastProxies({ ...process.env, ...own }) : {}
  }
  const accountId = account.getStore()
  const key = accountId && (await reader?.(accountId))
  if (!key) {
    throw new RuntimeNotReady('signed-out', 'Add your DeepSeek API key in Settings → Agents, then try again.')
  }
  return {
    ANTHROPIC_BASE_URL: address,
    ANTHROPIC_AUTH_TOKEN: key,
    ANTHROPIC_DEFAULT_HAIKU_MODEL: FAST_MODEL,
    ANTHROPIC_DEFAULT_SONNET_MODEL: FAST_MODEL,
    ANTHROPIC_DEFAULT_OPUS_MODEL: FAST_MODEL,
    CLAUDE_CODE_SUBAGENT_MODEL: FAST_MODEL,
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
    API_TIMEOUT_MS: '600000',
  }
}
