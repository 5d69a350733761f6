// Everyday failures in sentences that say what happened, and what to do on this device. How the founder goes on then, the
// room says in which they read it.
import { stripVTControlCharacters } from 'node:util'
import { RuntimeNotReady } from '../not-ready.ts'
import type { AgentEnd, EngineName, FailureReason } from './engine.ts'

const LABELS: Record<EngineName, string> = { claude: 'Claude Code', codex: 'Codex', deepseek: 'DeepSeek' }

const SENTENCES: Record<
  Exclude<FailureReason, 'missing' | 'limit-reached' | 'other'>,
  (label: string) => string
> = {
  'signed-out': label =>
    label === LABELS.deepseek
      ? 'DeepSeek refused your API key. Save a valid one in Settings → Agents.'
      : `${label} is signed out. Sign in to it on this device.`,
  outdated: label => `This version of ${label} is too old for Quorvane. Update it.`,
  offline: label => `${label} can’t reach its service. Check your connection.`,
  'folder-gone': () => 'The working folder is no longer on this device. Choose another one.',
  'model-unavailable': label => `${label} doesn’t offer this model to you.`,
  'session-gone': label => `${label} no longer has this conversation.`,
}

type Everyday = keyof typeof SENTENCES

export const notReady = (engine: EngineName, reason: Everyday) =>
  new RuntimeNotReady(reason, SENTENCES[reason](LABELS[engine]))

export function failed(engine: EngineName, reason: Everyday): AgentEnd {
  const { message } = notReady(engine, reason)
  return { kind: 'failed', reason, message }
}

export function limitReached(engine: EngineName, resetsAt: Date | null): AgentEnd {
  const when = resetsAt
    ? `It resets ${resetsAt.toLocaleString('en-US', { weekday: 'short', hour: 'numeric', minute: '2-digit' })}.`
    : 'It resets later.'
  const message = `You have reached your ${LABELS[engine]} limit. ${when}`
  return {
    kind: 'failed',
    reason: 'limit-reached',
    message,
    ...(resetsAt && { until: resetsAt.toISOString() }),
  }
}

export const unanswered = (engine: EngineName): AgentEnd => ({
  kind: 'failed',
  reason: 'other',
  message: `${LABELS[engine]} ended without an answer.`,
})

export function otherFailure(engine: EngineName, said: string | undefined): AgentEnd {
  const text = said && stripVTControlCharacters(said).trim().split('\n').at(-1)?.slice(0, 500)
  const message = text
    ? `${LABELS[engine]} stopped: ${text.replace(/[.]?$/, '.')}`
    : `${LABELS[engine]} stopped without saying why.`
  return { kind: 'failed', reason: 'other', message }
}
