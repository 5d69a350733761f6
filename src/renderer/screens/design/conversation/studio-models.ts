import type { StudioModel } from '@shared/studio/generation.ts'
import type { ModelGroup } from '../../../conversation/pickers/session-selection.ts'
import { sessionModelLabel } from '../../../data/session-models.ts'

const PROVIDERS = [
  ['claude-code', 'Claude'],
  ['codex', 'GPT'],
  ['deepseek', 'DeepSeek'],
] as const

export const studioModelGroups = (models: readonly StudioModel[]): ModelGroup[] =>
  PROVIDERS.map(([provider, label]) => ({
    label,
    models: models
      .filter(model => model.provider === provider)
      .map(({ id }) => ({ value: id, label: sessionModelLabel(id.slice(id.lastIndexOf(':') + 1)) })),
  })).filter(group => group.models.length > 0)
