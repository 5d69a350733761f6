import { useLayoutEffect, useRef, useState } from 'react'
import { isComposing } from '../../../conversation/composer/send-key.ts'
import styles from './projects.module.css'

interface Props {
  label: string
  initial?: string
  disabled: boolean
  /** Whether a blank name means something. */
  blank?: boolean
  /** A failure leaves the field as it is. */
  onSave(name: string): Promise<void>
  onClose(): void
}

/** A name typed in place: Enter saves it, Escape or leaving the field doesn't. */
export function NameField({ label, initial = '', disabled, blank = false, onSave, onClose }: Props) {
  const [name, setName] = useState(initial)
  const [saving, setSaving] = useState(false)
  const field = useFocusForSuccessor()
  const save = async () => {
    const trimmed = name.trim()
    if (saving || disabled || (!trimmed && !blank)) return
    setSaving(true)
    await onSave(trimmed).finally(() => setSaving(false))
  }
  return (
    <input
      ref={field}
      // biome-ignore lint/a11y/noAutofocus: the founder has just asked for it
      autoFocus
      aria-label={label}
      placeholder={label}
      className={styles.name}
      value={name}
      disabled={disabled}
      readOnly={saving}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => setName(target.value)}
      onBlur={() => saving || onClose()}
      onKeyDown={press => {
        if (isComposing(press)) return
        if (press.key === 'Enter') void save()
        if (press.key !== 'Escape') return
        // Not also for what lies around it.
        press.preventDefault()
        press.stopPropagation()
        onClose()
      }}
    />
  )
}

/** Closed by a key, the field leaves the focus to the control that takes its place. */
function useFocusForSuccessor() {
  const ref = useRef<HTMLInputElement>(null)
  useLayoutEffect(() => {
    const field = ref.current!
    return () => {
      const { parentElement: place } = field
      if (!place || document.activeElement !== field) return
      const index = [...place.children].indexOf(field)
      queueMicrotask(() => {
        const next = place.children[index]
        const control = next?.matches('button') ? next : next?.querySelector('button')
        if (document.activeElement === document.body) (control as HTMLButtonElement | null)?.focus()
      })
    }
  }, [])
  return ref
}
