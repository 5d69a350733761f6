import { type ReactNode, useId } from 'react'
import { classes } from '../classes.ts'
import styles from './fields.module.css'

export interface FieldWords {
  label: ReactNode
  hint?: ReactNode
  /** Stands beneath the control, in place of the hint, and is announced at once. */
  error?: ReactNode
  className?: string
}

interface FieldProps extends FieldWords {
  id?: string
  /** Draws the control with what ties it to its words. */
  children(control: { id: string; 'aria-invalid'?: true; 'aria-describedby'?: string }): ReactNode
}

/** Label above, control, then its hint or error: what every field of a form is made of. */
export function Field({ label, hint, error, className, id, children }: FieldProps) {
  const made = useId()
  const controlId = id ?? made
  const noteId = `${controlId}-note`
  return (
    <div className={classes(styles.field, className)}>
      <label htmlFor={controlId} className={styles.label}>
        {label}
      </label>
      {children({
        id: controlId,
        'aria-invalid': error ? true : undefined,
        'aria-describedby': error || hint ? noteId : undefined,
      })}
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
