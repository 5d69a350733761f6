import { type ReactNode, useId, useState } from 'react'
import { Button } from './Button.tsx'
import { DialogFrame } from './DialogFrame.tsx'
import styles from './dialog.module.css'
import { TextField } from './fields/TextField.tsx'

export interface ConfirmDialogProps {
  title: string
  description: ReactNode
  /** A word the founder types before the action can run. */
  confirmWord?: string
  confirmLabel: string
  busy?: boolean
  error?: string | null
  onConfirm(): void
  onClose(): void
}

/** Asks before something irreversible. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, description, confirmWord, confirmLabel, busy = false, error, onConfirm, onClose } = props
  const [typed, setTyped] = useState('')
  const matches = !confirmWord || typed.trim() === confirmWord
  const cancel = useId()
  return (
    <DialogFrame
      title={title}
      description={description}
      onDismiss={() => !busy && onClose()}
      // Without a word to type, the harmless button has the focus: Enter alone destroys nothing.
      onOpenAutoFocus={event => {
        if (confirmWord) return
        event.preventDefault()
        document.getElementById(cancel)?.focus()
      }}
    >
      <form
        className={styles.form}
        onSubmit={event => {
          event.preventDefault()
          // React would carry it on to a form that the dialog was opened from.
          event.stopPropagation()
          if (matches && !busy) onConfirm()
        }}
      >
        {confirmWord && (
          <TextField
            label={
              <>
                Type <code className={styles.word}>{confirmWord}</code> to confirm
              </>
            }
            value={typed}
            onChange={event => setTyped(event.target.value)}
            disabled={busy}
            autoComplete="off"
            spellCheck={false}
          />
        )}
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
        <div className={styles.buttons}>
          <Button id={cancel} onClick={onClose} disabled={busy}>
            Cancel
          </Button>
          <Button type="submit" variant="danger" disabled={!matches} busy={busy} busyLabel="Working…">
            {confirmLabel}
          </Button>
        </div>
      </form>
    </DialogFrame>
  )
}
