import type { Engine } from './records.ts'
import { Refusal } from './refusal.ts'

const DEFAULT_MODEL: Record<Engine, string> = {
  claude: 'claude-opus-5-5',
  codex: 'gpt-6.2-sol',
  deepseek: 'deepseek-flash',
}

const engineOf = (model: string): Engine =>
  model.startsWith('claude-') ? 'claude' : model.startsWith('deepseek-') ? 'deepseek' : 'codex'

export function chooseModel(engine?: Engine, model?: string): { engine: Engine; model: string } {
  if (!model) return { engine: engine ?? 'claude', model: DEFAULT_MODEL[engine ?? 'claude'] }
  if (engine && engineOf(model) !== engine)
    throw new Refusal('BAD_REQUEST', 'This model belongs to another agent. Choose one of the same agent.')
  return { engine: engineOf(model), model }
}

export const ENGINE_NAMES: Record<Engine, string> = {
  claude: 'Claude Code',
  codex: 'Codex',
  deepseek: 'DeepSeek',
}
