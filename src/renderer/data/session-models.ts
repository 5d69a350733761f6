// Which models an agent conversation can use.
import type { Engine } from '@quorvane/api-server'
import { currentSessionModel } from '@quorvane/operating-contracts'

export { currentSessionModel, RETIRED_MODELS, sessionEfforts } from '@quorvane/operating-contracts'

export interface SessionModel {
  id: string
  label: string
}

export const SESSION_MODELS: Record<Engine, readonly SessionModel[]> = {
  deepseek: [{ id: 'deepseek-flash', label: 'DeepSeek Flash' }],
  codex: [
    { id: 'gpt-6.2-astra', label: 'GPT 6.2 Astra' },
    { id: 'gpt-6.2-sol', label: 'GPT 6.2 Sol' },
    { id: 'gpt-6-luna', label: 'GPT 6 Luna' },
  ],
  claude: [
    { id: 'claude-fable-5-2', label: 'Fable 5.2' },
    { id: 'claude-opus-5-5', label: 'Opus 5.5' },
    { id: 'claude-sonnet-5-5', label: 'Sonnet 5.5' },
    { id: 'claude-haiku-5-5', label: 'Haiku 5.5' },
  ],
}

const AGENT_LABELS = new Map([
  ['deepseek', 'DeepSeek'],
  ['codex', 'Codex'],
  ['claude', 'Claude'],
])

export function sessionDefaults(engine: Engine, work: 'complex' | 'basic' = 'complex') {
  const claude = work === 'basic' ? 'claude-sonnet-5-5' : 'claude-opus-5-5'
  const model = { deepseek: 'deepseek-flash', codex: 'gpt-6.2-sol', claude }[engine]
  return { engine, model }
}

export const sessionAgentLabel = (engine: string) => AGENT_LABELS.get(engine) ?? 'Legacy API'

export function sessionModelLabel(model: string): string {
  const current = currentSessionModel(model)
  return (
    Object.values(SESSION_MODELS)
      .flat()
      .find(({ id }) => id === current)?.label ?? current
  )
}
