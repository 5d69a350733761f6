import { Check } from 'lucide-react'
import { Select } from 'radix-ui'
import { type KeyboardEvent, useState } from 'react'
import { classes } from './classes.ts'
import styles from './controls.module.css'
import { useHeldFocus } from './held-focus.ts'

export interface SelectOption {
  value: string
  label: string
  hint?: string
  disabled?: boolean
}

export interface StudioSelectProps {
  value: string
  onChange(value: string): void
  options: SelectOption[]
  placeholder?: string
  title?: string
  ariaLabel?: string
  id?: string
  className?: string
  disabled?: boolean
  fullWidth?: boolean
  size?: 'bar' | 'chip'
}

export function Caret() {
  return (
    <svg width="9" height="9" viewBox="0 0 9 9" aria-hidden="true" className={styles.caret}>
      <path d="M1 2.75h7L4.5 7z" fill="currentColor" />
    </svg>
  )
}

/** The library chooses by a typed letter while the list is closed: a slip of the hand that may close a case. */
const onlyOpens = (press: KeyboardEvent) => {
  const isLetter = press.key.length === 1 && press.key !== ' '
  if (isLetter && !press.ctrlKey && !press.metaKey && !press.altKey) press.preventDefault()
}

// The library keeps the empty text for "nothing chosen"; here it may be an option like any other.
const toKey = (value: string) => `=${value}`

export function StudioSelect({
  value,
  onChange,
  options,
  placeholder = 'Select…',
  title,
  ariaLabel,
  id,
  className,
  disabled,
  fullWidth = false,
  size = 'bar',
}: StudioSelectProps) {
  const selected = options.find(option => option.value === value)
  const [open, setOpen] = useState(false)
  // A choice may disable this before the list has given the focus back.
  const [isAwaited, setAwaited] = useState(false)
  const held = useHeldFocus({ disabled, onFocus: () => setAwaited(false) }, isAwaited)
  return (
    <Select.Root
      value={selected ? toKey(selected.value) : ''}
      // Inside a form the library also reports that its own hidden field was emptied.
      onValueChange={key => {
        if (!key) return
        setAwaited(true)
        onChange(key.slice(1))
      }}
      open={open}
      onOpenChange={next => setOpen(next && !disabled)}
      disabled={held.disabled}
    >
      <Select.Trigger
        {...held}
        id={id}
        className={classes(styles.select, styles[size], fullWidth && styles.fullWidth, className)}
        title={title ?? selected?.label}
        aria-label={ariaLabel}
        onKeyDown={onlyOpens}
      >
        <span className={classes(styles.selectText, !selected && styles.placeholder)}>
          {selected?.label ?? placeholder}
        </span>
        <Caret />
      </Select.Trigger>
      <Select.Portal>
        <Select.Content position="popper" sideOffset={4} collisionPadding={8} className={styles.list}>
          <Select.Viewport>
            {options.map(option => (
              <Select.Item
                key={option.value}
                value={toKey(option.value)}
                disabled={option.disabled}
                textValue={option.label}
                className={styles.option}
              >
                <Select.ItemText>{option.label}</Select.ItemText>
                {option.hint && <span className={styles.hint}>{option.hint}</span>}
                <Select.ItemIndicator className={styles.tick}>
                  <Check size={14} aria-hidden="true" />
                </Select.ItemIndicator>
              </Select.Item>
            ))}
          </Select.Viewport>
        </Select.Content>
      </Select.Portal>
    </Select.Root>
  )
}
