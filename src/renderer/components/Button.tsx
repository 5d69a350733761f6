import type { ComponentProps, ReactNode } from 'react'
import styles from './Button.module.css'
import { classes } from './classes.ts'

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'primary' | 'secondary' | 'quiet' | 'danger'
  size?: 'regular' | 'small' | 'large'
  /** At work: keeps its width and can't fire again. */
  busy?: boolean
  /** Replaces the label while busy; the button is as wide as the longer of the two. */
  busyLabel?: string
}

export function Button({
  variant = 'secondary',
  size = 'regular',
  busy = false,
  busyLabel,
  disabled,
  className,
  children,
  type = 'button',
  ...rest
}: ButtonProps) {
  return (
    <button
      {...rest}
      type={type}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      className={classes(styles.button, styles[variant], size !== 'regular' && styles[size], className)}
    >
      {busyLabel ? (
        <span className={styles.labels}>
          <span className={styles.label} aria-hidden={busy} data-hidden={busy || undefined}>
            {children}
          </span>
          <span className={styles.label} aria-hidden={!busy} data-hidden={!busy || undefined}>
            {busyLabel}
          </span>
        </span>
      ) : (
        children
      )}
    </button>
  )
}

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'aria-label'> {
  /** Its name: read aloud, and shown as its tooltip. */
  label: string
  children: ReactNode
}

export function IconButton({ label, className, type = 'button', ...rest }: IconButtonProps) {
  return (
    <button
      {...rest}
      type={type}
      aria-label={label}
      className={classes('icon-btn', styles.icon, className)}
    />
  )
}
