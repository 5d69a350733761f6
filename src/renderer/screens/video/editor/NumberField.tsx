import { TextField } from '../../../components/fields/TextField.tsx'

interface Props {
  label: string
  /** Null shows the placeholder. */
  value: number | null
  max: number
  min?: number
  step?: number
  placeholder?: string
  /** Null when it was emptied. */
  onChange(value: number | null): void
}

export const NumberField = ({ value, min = 0, step = 1, onChange, ...field }: Props) => (
  <TextField
    {...field}
    type="number"
    min={min}
    step={step}
    value={value ?? ''}
    onChange={({ target }) => onChange(target.value === '' ? null : Number(target.value))}
  />
)

/** A volume, kept from 0 to 1 and shown in percent. */
export const VolumeField = ({
  label,
  value,
  onChange,
}: {
  label: string
  value: number
  onChange(value: number): void
}) => (
  <NumberField
    label={label}
    max={100}
    value={Math.round(value * 100)}
    onChange={percent => onChange((percent ?? 0) / 100)}
  />
)
