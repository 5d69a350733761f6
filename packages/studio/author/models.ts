import { type AgentEffort, currentSessionModel, studioModelEfforts } from '@quorvane/operating-contracts'
import type { StudioModel } from '@shared/studio/generation.ts'
import type { AuthorEngine } from './runtime.ts'

interface NativeModel {
  engine: AuthorEngine
  /** What the command-line tool calls it, and must report back. */
  cliModel: string
}

export const NATIVE_MODELS: Readonly<Record<string, NativeModel>> = {
  'deepseek:deepseek-flash': { engine: 'deepseek', cliModel: 'deepseek-flash' },
  'codex:gpt-6.2-astra': { engine: 'codex', cliModel: 'gpt-6.2-astra' },
  'codex:gpt-6.2-sol': { engine: 'codex', cliModel: 'gpt-6.2-sol' },
  'codex:gpt-6-luna': { engine: 'codex', cliModel: 'gpt-6-luna' },
  'claude-code:claude-fable-5-2': { engine: 'claude', cliModel: 'claude-fable-5-2' },
  'claude-code:claude-opus-5-5': { engine: 'claude', cliModel: 'claude-opus-5-5' },
  'claude-code:claude-haiku-5-5': { engine: 'claude', cliModel: 'claude-haiku-5-5' },
}

const choice = (id: string, provider: StudioModel['provider'], cap: number, note = 'subscription') => ({
  id,
  provider,
  cap,
  vision: true,
  note,
})

/** The author models in the order in which the Design screen offers them. */
export const NATIVE_STUDIO_MODEL_DESCRIPTORS: readonly StudioModel[] = [
  choice('codex:gpt-6.2-sol', 'codex', 500_000),
  choice('codex:gpt-6-luna', 'codex', 1_000_000),
  choice('claude-code:claude-opus-5-5', 'claude-code', 1_000_000),
  choice('codex:gpt-6.2-astra', 'codex', 1_000_000),
  choice('claude-code:claude-fable-5-2', 'claude-code', 1_000_000),
  choice('claude-code:claude-haiku-5-5', 'claude-code', 1_000_000),
  choice('deepseek:deepseek-flash', 'deepseek', 1_000_000, 'Your DeepSeek API key'),
]

const nativeModel = (id: string): NativeModel | undefined =>
  Object.hasOwn(NATIVE_MODELS, id) ? NATIVE_MODELS[id] : undefined

export const isNativeStudioModel = (id: string): boolean => nativeModel(id) !== undefined

export function requireNativeModel(id: string): NativeModel {
  const model = nativeModel(id)
  if (!model) throw new Error(`Unsupported native Studio model: ${id}`)
  return model
}

/** The successor of a retired model, under the same provider. */
export function currentStudioModel(id: string): string {
  const end = id.indexOf(':') + 1
  return end ? id.slice(0, end) + currentSessionModel(id.slice(end)) : id
}

export const studioDefaultEffort = (id: string): AgentEffort => (id.startsWith('codex:') ? 'xhigh' : 'high')

export function resolveStudioEffort(id: string, wanted?: string): AgentEffort {
  const asked = wanted ?? studioDefaultEffort(id)
  const effort = studioModelEfforts(id).find(known => known === asked)
  if (!effort) throw new Error('Choose a supported reasoning effort for this model.')
  return effort
}
