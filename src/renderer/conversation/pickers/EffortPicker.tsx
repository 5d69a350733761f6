import type { EffortLevel } from '@quorvane/api-server'
import { RadioMenu } from '../../components/RadioMenu.tsx'
import { EFFORT_LABELS } from './session-selection.ts'

const AUTOMATIC = { value: '', label: 'Automatic' }

/** An effort that the model doesn't offer shows as automatic, and stays stored until the founder picks another. */
export function EffortPicker({
  levels,
  effort,
  onChange,
  disabled,
}: {
  levels: readonly EffortLevel[]
  effort: string | null | undefined
  /** Null leaves the choice to the host. */
  onChange(effort: EffortLevel | null): void
  disabled?: boolean
}) {
  const choices = [AUTOMATIC, ...levels.map(value => ({ value, label: EFFORT_LABELS[value] }))]
  const shown = choices.find(({ value }) => value === effort) ?? AUTOMATIC
  return (
    <RadioMenu
      name="Effort"
      tooltip="Effort from the next turn"
      shown={`Effort: ${shown.label}`}
      groups={[{ choices }]}
      value={shown.value}
      onChange={value => onChange(levels.find(level => level === value) ?? null)}
      disabled={disabled ?? false}
      size="sm"
    />
  )
}
