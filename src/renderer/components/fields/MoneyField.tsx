import type { Hundredths } from '@quorvane/operating-contracts'
import { type KeyboardEvent, useId } from 'react'
import styles from './fields.module.css'
import { useNumberText } from './number-text.ts'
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
  placeholder?: string
}

const STEPS: Record<string, number> = { ArrowUp: 100, ArrowDown: -100 }

/**
 * The one field for money. It takes "12.50" and "12,50", and refuses a keystroke that would make another amount of
 * it, until that is taken back. Put it into a `Field` where it needs a visible label.
 */
export function MoneyField({
  ariaLabel,
  currency,
  valueCents,
  onChange,
  disabled,
  id,
  placeholder,
}: MoneyFieldProps) {
  const noteId = useId()
  const { input, onInvalid, shown, isRefused, change, restart, leave } = useNumberText({
    value: valueCents,
    written: writtenCents(valueCents, currency),
    read: text => centsOf(text, currency),
    onChange,
  })

  function step(event: KeyboardEvent) {
    const by = STEPS[event.key]
    if (!by) return
    event.preventDefault()
    restart()
    onChange(Math.max(0, (valueCents ?? 0) + by))
  }

  return (
    <span className={styles.money}>
      <input
        ref={input}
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
        placeholder={placeholder}
        value={shown}
        onChange={change}
        onKeyDown={step}
        onInvalid={onInvalid}
        onBlur={leave}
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
