import type { Hundredths } from '@quorvane/operating-contracts'
import { type ChangeEvent, type KeyboardEvent, useId, useState } from 'react'
import styles from './fields.module.css'
import { centsOf, exampleAmount, writtenCents } from './typed-amount.ts'

export interface MoneyFieldProps {
  ariaLabel: string
  /** Its code, as "USD". */
  currency: string
  /** Null while no amount stands in it. */
  valueCents: Hundredths | null
  onChange(cents: Hundredths | null): void
  disabled?: boolean
  id?: string
}

const STEPS: Record<string, number> = { ArrowUp: 100, ArrowDown: -100 }

/**
 * The one field for money. It takes "12.50" and "12,50", and refuses a keystroke that would make another amount of
 * it. Put it into a `Field` where it needs a visible label.
 */
export function MoneyField({ ariaLabel, currency, valueCents, onChange, disabled, id }: MoneyFieldProps) {
  const noteId = useId()
  // The text as typed while it is being typed: "12." must not jump to "12.00".
  const [typed, setTyped] = useState<string | null>(null)
  const [isRefused, setRefused] = useState(false)
  // Once another amount is on record, that one counts. Some owners keep an emptied field as 0.
  const isOwn = typed !== null && (centsOf(typed, currency) || 0) === (valueCents ?? 0)
  const shown = isOwn ? typed : writtenCents(valueCents, currency)

  function change({ target }: ChangeEvent<HTMLInputElement>) {
    const cents = centsOf(target.value, currency)
    if (cents === 'refused') {
      setRefused(true)
      const behind = target.value.length - (target.selectionEnd ?? target.value.length)
      target.value = shown
      target.setSelectionRange(shown.length - behind, shown.length - behind)
      return
    }
    // Typing on after a refused sign gives another amount than was meant, so the note stays.
    if (target.value.length < shown.length) setRefused(false)
    setTyped(target.value)
    onChange(cents)
  }
  function step(event: KeyboardEvent) {
    const by = STEPS[event.key]
    if (!by) return
    event.preventDefault()
    setTyped(null)
    onChange(Math.max(0, (valueCents ?? 0) + by))
  }

  return (
    <span className={styles.money}>
      <input
        id={id}
        role="spinbutton"
        inputMode="decimal"
        autoComplete="off"
        aria-label={ariaLabel}
        aria-valuemin={0}
        aria-valuenow={valueCents === null ? undefined : valueCents / 100}
        aria-describedby={isRefused ? noteId : undefined}
        className={styles.input}
        disabled={disabled}
        value={shown}
        onChange={change}
        onKeyDown={step}
        onBlur={() => {
          setTyped(null)
          setRefused(false)
        }}
      />
      <span aria-hidden="true">{currency}</span>
      {isRefused && (
        <span id={noteId} role="alert" className={styles.refused}>
          Write it as {exampleAmount(currency)}
        </span>
      )}
    </span>
  )
}
