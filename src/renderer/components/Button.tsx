import type { ComponentProps, ReactNode } from 'react'
import { Link } from 'react-router'
import styles from './Button.module.css'
import { classes } from './classes.ts'
import { goToAdded } from './fields/added-field.ts'
import { fieldsHold } from './fields/ask-fields.ts'
import { useHeldFocus } from './held-focus.ts'
import { Circle } from './LoadingIndicator.tsx'

export interface ButtonProps extends ComponentProps<'button'> {
  variant?: 'primary' | 'secondary' | 'quiet' | 'danger'
  size?: 'regular' | 'small' | 'large'
  /** At work: turns a circle, keeps its width, colour and the focus, and can't fire again. */
  busy?: boolean
  /** Replaces the label while busy; the button is as wide as the longer of the two. */
  busyLabel?: string
  /** Saves or proposes what stands in the fields of its page, unless one of them is marked as invalid. */
  takesFields?: boolean
  /** Adds a row of fields to its section: one types in them next. */
  addsFields?: boolean
}

export function Button({
  variant = 'secondary',
  size = 'regular',
  busy = false,
  busyLabel,
  takesFields = false,
  addsFields = false,
  disabled,
  className,
  children,
  type = 'button',
  onClick,
  ...others
}: ButtonProps) {
  const press: typeof onClick = event => {
    if (takesFields && !fieldsHold(event.currentTarget)) return
    if (addsFields) goToAdded(event.currentTarget, () => onClick?.(event))
    else onClick?.(event)
  }
  const rest = { ...others, onClick: onClick && press }
  const held = useHeldFocus({ ...rest, disabled: disabled && !busy })
  return (
    <button
      {...rest}
      {...held}
      type={type}
      {...(busy && { 'aria-disabled': true, 'aria-busy': true, onClick: event => event.preventDefault() })}
      className={classes(styles.button, styles[variant], size !== 'regular' && styles[size], className)}
    >
      <span className={styles.label} data-hidden={busy || undefined} aria-hidden={busy && Boolean(busyLabel)}>
        {children}
      </span>
      {(busy || busyLabel) && (
        <span className={styles.label} data-hidden={!busy || undefined} aria-hidden={!busy}>
          <Circle size={14} className={styles.circle} />
          {busyLabel}
        </span>
      )}
    </button>
  )
}

interface LinkButtonProps extends Pick<ButtonProps, 'variant' | 'size' | 'children'> {
  to: string
  /** On the way there. */
  onClick?(): void
}

/** Looks like a button and leads somewhere. */
export const LinkButton = (props: LinkButtonProps) => {
  const { to, variant = 'secondary', size = 'regular', onClick, children } = props
  return (
    <Link
      to={to}
      className={classes(styles.button, styles[variant], size !== 'regular' && styles[size])}
      onClick={onClick}
    >
      <span className={styles.label}>{children}</span>
    </Link>
  )
}

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'aria-label'> {
  /** Its name: read aloud, and shown as its tooltip. */
  label: string
  children: ReactNode
}

export function IconButton({ label, className, type = 'button', ...rest }: IconButtonProps) {
  const held = useHeldFocus(rest)
  return (
    <button
      {...rest}
      {...held}
      type={type}
      aria-label={label}
      className={classes('icon-btn', styles.icon, className)}
    />
  )
}

interface IconLinkProps {
  to: string
  label: string
  children: ReactNode
}

/** An icon that leads somewhere. */
export const IconLink = ({ to, label, children }: IconLinkProps) => (
  <Link to={to} aria-label={label} className={classes('icon-btn', styles.icon)}>
    {children}
  </Link>
)
