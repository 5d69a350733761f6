import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import controls from '../../components/controls.module.css'
import { TextField } from '../../components/fields/TextField.tsx'
import styles from './Sales.module.css'

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 }

/** A free text that proposes what other records already use. */
export function SuggestField(props: {
  label: string
  value: string
  suggestions: readonly string[]
  onChange(text: string): void
}) {
  const { label, value, suggestions, onChange } = props
  const listId = useId()
  const [isOpen, setOpen] = useState(false)
  /** -1 while what is typed stands. */
  const [highlighted, setHighlighted] = useState(-1)
  const option = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row has the highlight
  useEffect(() => option.current?.scrollIntoView?.({ block: 'nearest' }), [highlighted])

  // One that is chosen already doesn't hide the others.
  const typed = suggestions.includes(value) ? '' : value.trim().toLowerCase()
  const matches = suggestions.filter(one => one.toLowerCase().includes(typed))
  const isShown = isOpen && matches.length > 0
  const show = (open: boolean) => {
    setOpen(open)
    setHighlighted(-1)
  }
  const pick = (one: string) => {
    onChange(one)
    show(false)
  }

  function onKeyDown(press: KeyboardEvent) {
    if (press.nativeEvent.isComposing) return
    const step = STEPS[press.key]
    if (step) {
      if (isShown) setHighlighted((highlighted + step + matches.length + 1) % (matches.length + 1))
      else show(true)
    } else if (isShown && press.key === 'Enter' && matches[highlighted]) pick(matches[highlighted])
    else if (isShown && press.key === 'Escape') show(false)
    else return
    press.preventDefault()
  }

  return (
    <div className={styles.suggest}>
      <TextField
        label={label}
        value={value}
        maxLength={100}
        role="combobox"
        aria-autocomplete="list"
        aria-expanded={isShown}
        aria-controls={isShown ? listId : undefined}
        aria-activedescendant={isShown && highlighted >= 0 ? `${listId}-${highlighted}` : undefined}
        autoComplete="off"
        onChange={event => {
          onChange(event.target.value)
          show(true)
        }}
        onClick={() => show(true)}
        onBlur={() => show(false)}
        onKeyDown={onKeyDown}
      />
      {isShown && (
        <div id={listId} role="listbox" aria-label={label} tabIndex={-1} className={controls.list}>
          {matches.map((one, index) => (
            // The keys are the text field's, which keeps the focus.
            // biome-ignore lint/a11y/useKeyWithClickEvents: see above
            <div
              key={one}
              ref={index === highlighted ? option : undefined}
              id={`${listId}-${index}`}
              role="option"
              tabIndex={-1}
              aria-selected={one === value}
              data-highlighted={index === highlighted || undefined}
              className={controls.option}
              onMouseDown={event => event.preventDefault()}
              onMouseMove={() => index !== highlighted && setHighlighted(index)}
              onClick={() => pick(one)}
            >
              {one}
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
