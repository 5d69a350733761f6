import { Check } from 'lucide-react'
import { Select } from 'radix-ui'
import type { KeyboardEvent } from 'react'
import { classes } from './classes.ts'
import styles from './controls.module.css'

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
  return (
    <Select.Root
      value={selected ? toKey(selected.value) : ''}
      // Inside a form the library also reports that its own hidden field was emptied.
      onValueChange={key => key && onChange(key.slice(1))}
      disabled={disabled}
    >
      <Select.Trigger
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
