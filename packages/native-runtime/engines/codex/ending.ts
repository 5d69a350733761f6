import type { AgentEnd } from '../engine.ts'
import { failed, limitReached, otherFailure } from '../failure.ts'
import type { RateLimits, TurnError } from './protocol.ts'

const REASONS: { [info: string]: Parameters<typeof failed>[1] | undefined } = {
  unauthorized: 'signed-out',
  modelNotFound: 'model-unavailable',
  httpConnectionFailed: 'offline',
  responseStreamConnectionFailed: 'offline',
  responseStreamDisconnected: 'offline',
}

export function codexFailure(
  { message, codexErrorInfo }: TurnError,
  limits: RateLimits | undefined,
): AgentEnd {
  const [info, detail] =
    typeof codexErrorInfo === 'string' || !codexErrorInfo
      ? [codexErrorInfo ?? '']
      : (Object.entries(codexErrorInfo)[0] ?? [''])
  if (info === 'usageLimitExceeded') return limitReached('codex', resetOf(limits))
  if (detail?.httpStatusCode === 401) return failed('codex', 'signed-out')
  const reason = REASONS[info]
  if (reason && !detail?.httpStatusCode) return failed('codex', reason)
  return otherFailure('codex', message)
}

/** The window that is used up decides; both may be. */
function resetOf(limits: RateLimits | undefined) {
  const full = [limits?.primary, limits?.secondary].filter(window => (window?.usedPercent ?? 0) >= 100)
  const resets = full.flatMap(window => window?.resetsAt ?? [])
  return resets.length > 0 ? new Date(Math.max(...resets) * 1000) : null
}
