import type { ReactNode } from 'react'
import { useArrowGroup } from './arrow-group.ts'
import styles from './Tabs.module.css'

export interface Tab<Value extends string> {
  value: Value
  label: ReactNode
  /** Only where it helps to decide whether to go there; zero isn't shown. */
  count?: number
  disabled?: boolean
}

export interface TabsProps<Value extends string> {
  /** What is being switched, as "Growth views". */
  label: string
  tabs: readonly Tab<Value>[]
  value: Value
  onChange(value: NoInfer<Value>): void
  /** `tabs`: the views of a screen, over a rule. `switch`: a small choice in a toolbar or form. */
  look?: 'tabs' | 'switch'
  disabled?: boolean
}

/** A row of buttons of which one is pressed. */
export function Tabs<Value extends string>(props: TabsProps<Value>) {
  const { label, tabs, value, onChange, look = 'tabs', disabled = false } = props
  const group = useArrowGroup<HTMLFieldSetElement>('across')
  return (
    <fieldset aria-label={label} className={styles[look]} disabled={disabled} {...group}>
      {tabs.map(tab => (
        <button
          key={tab.value}
          type="button"
          data-stop=""
          tabIndex={-1}
          aria-pressed={tab.value === value}
          disabled={tab.disabled}
          onClick={() => onChange(tab.value)}
        >
          {tab.label}
          {Boolean(tab.count) && <span className={styles.count}>{tab.count}</span>}
        </button>
      ))}
    </fieldset>
  )
}
