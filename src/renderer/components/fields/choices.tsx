import { type ComponentProps, type ReactNode, useId } from 'react'
import styles from './fields.module.css'

interface CheckFieldProps extends Omit<ComponentProps<'input'>, 'type' | 'onChange' | 'className'> {
  label: ReactNode
  hint?: ReactNode
  onChange(checked: boolean): void
}

/** One thing to agree to or to include. What takes effect at once is a `Switch`. */
export const CheckField = ({ label, hint, onChange, ...input }: CheckFieldProps) => (
  <label className={styles.choice}>
    <input {...input} type="checkbox" onChange={event => onChange(event.target.checked)} />
    <span>
      {label}
      {hint && <span className={styles.hint}>{hint}</span>}
    </span>
  </label>
)

export interface RadioFieldProps<Value extends string> {
  label: ReactNode
  options: readonly { value: Value; label: ReactNode; hint?: ReactNode }[]
  value: Value | null
  onChange(value: Value): void
}

/** One of a few, all of them visible; more than five belong into a select. */
export function RadioField<Value extends string>(props: RadioFieldProps<Value>) {
  const { label, options, value, onChange } = props
  const name = useId()
  return (
    <fieldset className={styles.field}>
      <legend className={styles.label}>{label}</legend>
      {options.map(option => (
        <label key={option.value} className={styles.choice}>
          <input
            type="radio"
            name={name}
            checked={option.value === value}
            onChange={() => onChange(option.value)}
          />
          <span>
            {option.label}
            {option.hint && <span className={styles.hint}>{option.hint}</span>}
          </span>
        </label>
      ))}
    </fieldset>
  )
}
