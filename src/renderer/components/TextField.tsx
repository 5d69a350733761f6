import { type ComponentProps, type ReactNode, useId } from 'react'
import { classes } from './classes.ts'
import styles from './TextField.module.css'

export interface TextFieldProps extends ComponentProps<'input'> {
  label: ReactNode
  hint?: ReactNode
  /** Stands beneath the field, in place of the hint, and is announced at once. */
  error?: ReactNode
  /** Size of the field itself: `large` for a screen that asks for one thing only. */
  scale?: 'regular' | 'large'
}

export function TextField({
  label,
  hint,
  error,
  id,
  className,
  scale = 'regular',
  ...input
}: TextFieldProps) {
  const made = useId()
  const fieldId = id ?? made
  const noteId = `${fieldId}-note`
  return (
    <div className={classes(styles.field, className)}>
      <label htmlFor={fieldId} className={styles.label}>
        {label}
      </label>
      <input
        {...input}
        id={fieldId}
        className={classes(styles.input, scale === 'large' && styles.large)}
        aria-invalid={error ? true : undefined}
        aria-describedby={error || hint ? noteId : undefined}
      />
      {error ? (
        <p id={noteId} role="alert" className={styles.error}>
          {error}
        </p>
      ) : hint ? (
        <p id={noteId} className={styles.hint}>
          {hint}
        </p>
      ) : null}
    </div>
  )
}
