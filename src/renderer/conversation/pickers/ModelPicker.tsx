import type { Engine } from '@quorvane/api-server'
import { RadioMenu } from '../../components/RadioMenu.tsx'
import { currentSessionModel } from '../../data/session-models.ts'
import {
  type ModelGroup,
  SESSION_MODEL_GROUPS,
  type SessionSelection,
  selectSessionModel,
} from './session-selection.ts'

interface Look {
  disabled?: boolean
  size?: 'bar' | 'sm'
  className?: string
}

export function ModelPicker({
  groups,
  model,
  onModelChange,
  ...look
}: Look & { groups: readonly ModelGroup[]; model: string; onModelChange(model: string): void }) {
  const known = groups.flatMap(group => group.models).find(({ value }) => value === model)
  return (
    <RadioMenu
      name="Model"
      shown={known?.label ?? model}
      groups={groups.map(({ label, models }) => ({ label, choices: models }))}
      value={model}
      onChange={onModelChange}
      {...look}
    />
  )
}

/** Shows a retired model as the one that it runs on now. */
export function SessionModelPicker({
  selection,
  onChange,
  engine,
  ...look
}: Look & {
  selection: Pick<SessionSelection, 'model'>
  onChange(selection: Pick<SessionSelection, 'engine' | 'model'>): void
  /** For a conversation that can change its model only within its engine. */
  engine?: Engine
}) {
  return (
    <ModelPicker
      groups={engine ? SESSION_MODEL_GROUPS.filter(group => group.engine === engine) : SESSION_MODEL_GROUPS}
      model={currentSessionModel(selection.model)}
      onModelChange={model => onChange(selectSessionModel(model))}
      {...look}
    />
  )
}
