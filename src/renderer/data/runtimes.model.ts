import type { Engine, NativeRuntimes } from '@quorvane/api-server'
import { sessionModelLabel } from './session-models.ts'

export const ENGINE_LABEL: Record<Engine, string> = {
  deepseek: 'DeepSeek',
  claude: 'Claude Code',
  codex: 'Codex',
}

const NOT_REACHED = 'Could not reach Quorvane. Check your connection and try again.'

const WORKS_FOR_ANOTHER = {
  last: 'Agents on this machine work for another account, which signed in later. Sign out and in again to have them back.',
  only: 'Agents on this machine work for another account. To have them work for yours, start Quorvane there with QUORVANE_AGENTS_FOR set to your email.',
}

export const isOffline = (runtimes: NativeRuntimes | null | undefined) => runtimes?.availability === 'offline'

/** The create page's one line about where setup will run. */
export function runtimeLine(runtimes: NativeRuntimes | null, loading: boolean, error = false): string {
  if (error) return NOT_REACHED
  if (runtimes?.worksForAnother) return WORKS_FOR_ANOTHER[runtimes.worksForAnother]
  if (isOffline(runtimes))
    return 'Connect an execution device: open Quorvane on your Mac or start your cloud runner.'
  if (loading || !runtimes) return 'Checking native runtimes…'
  if (runtimes.default) return `Setup runs on ${sessionModelLabel(runtimes.default.model)}`
  const { claude, codex } = runtimes.probes ?? {}
  const details = [claude?.detail, codex?.detail].filter(Boolean).join(' ')
  return details || 'Sign in to Claude Code or Codex on this machine to run setup'
}

/** No agent tool serves, and the engine's own isn't even there. The setup page says how to install one. */
export const mustInstall = (runtimes: NativeRuntimes | null, engine: Engine) =>
  !runtimes?.default && runtimes?.probes?.[engine]?.state === 'missing'

export interface EngineRuntimeLine {
  ready: boolean
  text: string | null
  /** Whether to offer a check again. */
  retry: boolean
}

/** A composer's line about the engine it would run on. */
export function engineRuntimeLine(
  runtimes: NativeRuntimes | null,
  engine: Engine,
  loading: boolean,
  error = false,
): EngineRuntimeLine {
  const notReady = (text: string): EngineRuntimeLine => ({ ready: false, text, retry: true })
  const ready: EngineRuntimeLine = { ready: true, text: null, retry: false }
  const label = ENGINE_LABEL[engine]
  if (error) return notReady(NOT_REACHED)
  if (runtimes?.worksForAnother) return notReady(WORKS_FOR_ANOTHER[runtimes.worksForAnother])
  if (isOffline(runtimes)) return notReady(`Open Quorvane on your Mac to run ${label} there.`)
  if (loading || !runtimes) return { ...notReady(`Checking ${label} on your Mac…`), retry: false }
  const probe = runtimes.probes?.[engine]
  if (probe) return probe.state === 'ready' ? ready : notReady(probe.detail)
  if (runtimes[engine]) return ready
  return notReady(
    engine === 'deepseek'
      ? 'Add your DeepSeek API key in Settings → Agents, then retry. Update Quorvane if DeepSeek is not available there.'
      : `Sign in to ${label} on your Mac, then retry.`,
  )
}
