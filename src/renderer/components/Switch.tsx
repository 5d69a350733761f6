import { Switch as Control } from 'radix-ui'
import styles from './controls.module.css'

export function Switch({
  checked,
  onChange,
  ariaLabel,
  disabled,
}: {
  checked: boolean
  onChange(next: boolean): void
  ariaLabel: string
  disabled?: boolean
}) {
  return (
    <Control.Root
      className={styles.switch}
      checked={checked}
      onCheckedChange={onChange}
      aria-label={ariaLabel}
      disabled={disabled}
    >
      <Control.Thumb className={styles.thumb} />
    </Control.Root>
  )
}
