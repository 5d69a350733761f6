import { useState } from 'react'
import styles from './fields.module.css'

export interface MoneyFieldProps {
  ariaLabel: string
  /** Its code, as "USD". */
  currency: string
  /** Whole cents; null while no amount stands in it. */
  valueCents: number | null
  onChange(cents: number | null): void
  disabled?: boolean
  id?: string
}

const written = (cents: number | null) => (cents === null ? '' : (cents / 100).toFixed(2))

/** Halves go up, whatever binary fractions make of 1.005. */
const centsOf = (text: string) =>
  text === '' ? null : Math.max(0, Math.round(Number((Number(text) * 100).toFixed(3))))

/** An amount in whole cents. Put it into a `Field` where it needs a visible label. */
export function MoneyField({ ariaLabel, currency, valueCents, onChange, disabled, id }: MoneyFieldProps) {
  // The text as typed while it is being typed: "12." must not jump to "12.00".
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <span className={styles.money}>
      <input
        id={id}
        type="number"
        inputMode="decimal"
        min={0}
        step="any"
        aria-label={ariaLabel}
        className={styles.input}
        disabled={disabled}
        value={typed ?? written(valueCents)}
        onChange={({ target }) => {
          setTyped(target.value)
          onChange(centsOf(target.value))
        }}
        onBlur={() => setTyped(null)}
      />
      <span aria-hidden="true">{currency}</span>
    </span>
  )
}
