import { Check } from 'lucide-react'
import { DropdownMenu } from 'radix-ui'
import { classes } from './classes.ts'
import controls from './controls.module.css'
import { FloatingPlace } from './FloatingPlace.tsx'
import floating from './floating.module.css'
import { nameWith } from './name-with.ts'
import styles from './RadioMenu.module.css'
import { Caret } from './StudioSelect.tsx'

export interface RadioChoice {
  value: string
  label: string
  hint?: string
}

export interface RadioGroup {
  /** Heading above the choices; none for a menu of one kind of thing. */
  label?: string
  choices: readonly RadioChoice[]
}

/** A button that names what is chosen, and opens a menu with one choice among several groups. */
export function RadioMenu({
  name,
  tooltip = name,
  shown,
  groups,
  value,
  onChange,
  disabled = false,
  size = 'bar',
  className,
}: {
  /** The control's accessible name. */
  name: string
  tooltip?: string
  /** What the button reads. */
  shown: string
  groups: readonly RadioGroup[]
  value: string
  onChange(value: string): void
  disabled?: boolean
  size?: 'bar' | 'sm'
  className?: string
}) {
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger
        disabled={disabled}
        aria-label={nameWith(name, shown)}
        data-tooltip={tooltip}
        className={classes(controls.select, controls[size === 'sm' ? 'chip' : 'bar'], className)}
      >
        <span className={controls.selectText}>{shown}</span>
        <Caret />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <FloatingPlace>
          <DropdownMenu.Content
            align="start"
            sideOffset={4}
            collisionPadding={8}
            className={classes(floating.menu, styles.menu)}
          >
            <DropdownMenu.RadioGroup value={value} onValueChange={onChange}>
              {groups.map(({ label, choices }) => (
                <DropdownMenu.Group key={label ?? ''} className={styles.group}>
                  {label && <DropdownMenu.Label className={styles.heading}>{label}</DropdownMenu.Label>}
                  {choices.map(choice => (
                    <DropdownMenu.RadioItem
                      key={choice.value}
                      value={choice.value}
                      textValue={choice.label}
                      className={classes(floating.item, styles.item)}
                    >
                      <span className={styles.tick}>
                        <DropdownMenu.ItemIndicator>
                          <Check size={14} aria-hidden="true" />
                        </DropdownMenu.ItemIndicator>
                      </span>
                      <span>
                        {choice.label}
                        {choice.hint && <span className={styles.hint}>{choice.hint}</span>}
                      </span>
                    </DropdownMenu.RadioItem>
                  ))}
                </DropdownMenu.Group>
              ))}
            </DropdownMenu.RadioGroup>
          </DropdownMenu.Content>
        </FloatingPlace>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}
