import type { Engine } from '@quorvane/api-server'
import type { StudioModel } from '@shared/studio/generation.ts'
import type { ModelGroup } from '../../../conversation/pickers/session-selection.ts'
import { useNativeRuntimes } from '../../../data/runtimes.data.ts'
import { mustInstall } from '../../../data/runtimes.model.ts'
import { sessionModelLabel } from '../../../data/session-models.ts'

/** Whether the agent tool behind a model can work on this device, as far as that is known. */
export function useMissingTool(modelId: string) {
  const { data, refetch } = useNativeRuntimes()
  const provider = modelId.slice(0, modelId.indexOf(':'))
  const engine = provider === 'claude-code' ? 'claude' : (provider as Engine)
  const probe = data?.probes?.[engine]
  if (data?.executionDevice?.kind !== 'desktop' || !probe || probe.state === 'ready') return null
  return {
    detail: probe.detail,
    lookAgain: () => refetch(),
    mustInstall: mustInstall(data, engine),
  }
}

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
