import { Pencil } from 'lucide-react'
import { type KeyboardEvent, type MouseEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { IconButton } from '../Button.tsx'
import { ComposerTextarea } from '../ComposerTextarea.tsx'
import { MarkdownLite } from '../markdown/Markdown.tsx'
import styles from './DocumentField.module.css'

export interface DocumentFieldProps {
  /** Its name. A visible heading above it is the screen's. */
  label: string
  value: string
  onChange(value: string): void
  readOnly?: boolean
  placeholder?: string
  /** The founder is to write here now. */
  wanted?: boolean
}

/** A long text that reads as a page until it is pressed, and is then written as plain text. */
export function DocumentField(props: DocumentFieldProps) {
  const { label, value, onChange, readOnly = false, placeholder, wanted = false } = props
  const [editing, setEditing] = useState(false)
  const area = useRef<HTMLTextAreaElement>(null)
  const edit = useRef<HTMLButtonElement>(null)
  const isPressed = useRef(false)
  const isLeftByKey = useRef(false)
  const leave = () => {
    if (!isPressed.current && document.activeElement !== area.current) setEditing(false)
  }
  const afterPress = useEffectEvent(() => {
    isPressed.current = false
    leave()
  })
  useEffect(() => {
    isPressed.current = false
    if (!editing) {
      if (isLeftByKey.current) edit.current?.focus()
      isLeftByKey.current = false
      return
    }
    area.current?.focus()
    // As a page the text is shorter: what was pressed beneath it would move away before its click.
    const press = () => {
      isPressed.current = true
    }
    const release = () => setTimeout(afterPress)
    const listening = new AbortController()
    const { signal } = listening
    window.addEventListener('pointerdown', press, { capture: true, signal })
    window.addEventListener('pointerup', release, { capture: true, signal })
    window.addEventListener('pointercancel', release, { capture: true, signal })
    return () => listening.abort()
  }, [editing])

  useEffect(() => {
    if (wanted) area.current?.focus()
  }, [wanted])

  const isBlank = !value.trim()
  if (readOnly)
    return isBlank ? null : (
      <div className={styles.text}>
        <MarkdownLite typed md={value} />
      </div>
    )
  const onKeyDown = (press: KeyboardEvent) => {
    if (press.key !== 'Escape' || isBlank || press.nativeEvent.isComposing) return
    // Not also for what lies around it.
    press.preventDefault()
    press.stopPropagation()
    isLeftByKey.current = true
    setEditing(false)
  }
  if (editing || isBlank)
    return (
      <ComposerTextarea
        ref={area}
        aria-label={label}
        placeholder={placeholder}
        value={value}
        className={styles.area}
        onChange={event => onChange(event.target.value)}
        onFocus={() => setEditing(true)}
        onBlur={leave}
        onKeyDown={onKeyDown}
      />
    )

  // Following a link or selecting some words is no wish to write. Through the button, so that a disabled form stays shut.
  const onPress = ({ target }: MouseEvent) => {
    if (!(target as Element).closest('a, button') && !window.getSelection()?.toString()) edit.current?.click()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a larger target for the button inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: the button inside has the keys
    <div className={styles.written} onClick={onPress}>
      <MarkdownLite typed md={value} />
      <IconButton ref={edit} label={`Edit ${label}`} className={styles.edit} onClick={() => setEditing(true)}>
        <Pencil aria-hidden="true" />
      </IconButton>
    </div>
  )
}
