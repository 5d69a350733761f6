import { useState } from 'react'
import { TextField } from './TextField.tsx'
import { numberOf } from './typed-amount.ts'

interface DecimalFieldProps {
  label: string
  value: number | null
  onChange(value: number | null): void
}

/** A number that is no money. Like `MoneyField`, it takes both decimal signs and refuses what would change it. */
export function DecimalField({ label, value, onChange }: DecimalFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <TextField
      label={label}
      inputMode="decimal"
      autoComplete="off"
      value={typed !== null && numberOf(typed) === value ? typed : (value ?? '')}
      onChange={({ target }) => {
        const number = numberOf(target.value)
        if (number === 'refused') return
        setTyped(target.value)
        onChange(number)
      }}
      onBlur={() => setTyped(null)}
    />
  )
}
