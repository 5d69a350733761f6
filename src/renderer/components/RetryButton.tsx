import { useState } from 'react'
import { Button, type ButtonProps } from './Button.tsx'

interface RetryButtonProps extends Omit<ButtonProps, 'onClick' | 'busy'> {
  /** Where it answers with a promise, the button is at work until then: also a try that changes nothing shows. */
  retry(): unknown
}

/** Tries again what failed. */
export function RetryButton({ retry, size = 'small', children = 'Retry', ...rest }: RetryButtonProps) {
  const [busy, setBusy] = useState(false)
  async function again() {
    setBusy(true)
    try {
      await retry()
    } finally {
      setBusy(false)
    }
  }
  return (
    <Button {...rest} size={size} busy={busy} onClick={() => void again()}>
      {children}
    </Button>
  )
}
