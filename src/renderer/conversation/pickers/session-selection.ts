import type { EffortLevel, Engine } from '@quorvane/api-server'
import { SESSION_MODELS, sessionDefaults, sessionEfforts } from '../../data/session-models.ts'

/** Which agent a conversation runs on; without an effort the host chooses one for each turn. */
export interface SessionSelection {
  engine: Engine
  model: string
  effort?: EffortLevel | undefined
}

export interface ModelChoice {
  value: string
  label: string
  hint?: string
}

export interface ModelGroup {
  label: string
  models: readonly ModelChoice[]
}

const groupOf = (engine: Engine, label: string): ModelGroup & { engine: Engine } => ({
  engine,
  label,
  models: SESSION_MODELS[engine].map(({ id, label }) => ({ value: id, label })),
})

export const SESSION_MODEL_GROUPS = [
  groupOf('claude', 'Claude'),
  groupOf('codex', 'GPT'),
  groupOf('deepseek', 'DeepSeek'),
]

/** Says nothing of the effort: a caller that keeps one merges this into its selection. */
export function selectSessionModel(model: string): Pick<SessionSelection, 'engine' | 'model'> {
  if (model.startsWith('deepseek-')) return { engine: 'deepseek', model }
  const isClaude = SESSION_MODELS.claude.some(({ id }) => id === model)
  return { engine: isClaude ? 'claude' : 'codex', model }
}

/** The efforts that a conversation can be given. */
export const sessionLevels = (engine: Engine, model: string | null | undefined): EffortLevel[] =>
  sessionEfforts(model || sessionDefaults(engine).model)

export const EFFORT_LABELS: Record<EffortLevel, string> = {
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'Extra high',
  max: 'Max',
  ultra: 'Ultra',
}
