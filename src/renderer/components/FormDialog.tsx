import { type ReactNode, useState } from 'react'
import { Button } from './Button.tsx'
import { DialogFrame } from './DialogFrame.tsx'
import styles from './dialog.module.css'

export interface FormDialogProps {
  title: string
  description?: ReactNode
  submitLabel: string
  busyLabel?: string
  /** Something required is missing. */
  incomplete?: boolean
  /** Something was typed: closing asks first. */
  changed?: boolean
  busy?: boolean
  error?: string | null
  onSubmit(): void
  onClose(): void
  children: ReactNode
}

/** A short form over the window. Longer ones, and those that one looks things up for, belong on a screen. */
export function FormDialog(props: FormDialogProps) {
  const { title, description, submitLabel, busyLabel = 'Saving…', incomplete, changed, busy, error } = props
  const { onSubmit, onClose, children } = props
  const [leaving, setLeaving] = useState(false)
  const close = () => {
    if (busy) return
    if (changed) setLeaving(true)
    else onClose()
  }
  return (
    <DialogFrame title={title} description={description} onDismiss={close}>
      <form
        className={styles.form}
        onChange={() => setLeaving(false)}
        onSubmit={event => {
          event.preventDefault()
          event.stopPropagation()
          if (!incomplete && !busy && !leaving) onSubmit()
        }}
      >
        <fieldset disabled={busy} className={styles.fields}>
          {children}
        </fieldset>
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
        {leaving ? (
          <div key="leaving" role="alert" className={styles.buttons}>
            <span className={styles.question}>Discard what you entered?</span>
            <Button autoFocus onClick={() => setLeaving(false)}>
              Keep editing
            </Button>
            <Button variant="danger" onClick={onClose}>
              Discard
            </Button>
          </div>
        ) : (
          <div key="working" className={styles.buttons}>
            <Button onClick={close} disabled={busy}>
              Cancel
            </Button>
            <Button type="submit" variant="primary" disabled={incomplete} busy={busy} busyLabel={busyLabel}>
              {submitLabel}
            </Button>
          </div>
        )}
      </form>
    </DialogFrame>
  )
}
