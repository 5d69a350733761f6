import { useNumberText } from './number-text.ts'
import { TextField } from './TextField.tsx'
import { numberOf } from './typed-amount.ts'

interface DecimalFieldProps {
  label: string
  value: number | null
  onChange(value: number | null): void
}

/** A number that is no money. Like `MoneyField`, it takes both decimal signs and refuses what would change it. */
export function DecimalField({ label, value, onChange }: DecimalFieldProps) {
  const { input, onInvalid, shown, isRefused, change, leave } = useNumberText({
    value,
    written: value === null ? '' : String(value),
    read: numberOf,
    onChange,
  })
  return (
    <TextField
      ref={input}
      label={label}
      inputMode="decimal"
      autoComplete="off"
      error={isRefused ? 'Write it as 1250.5' : undefined}
      value={shown}
      onChange={change}
      onInvalid={onInvalid}
      onBlur={leave}
    />
  )
}
