import type { ComponentProps } from 'react'
import { classes } from './classes.ts'
import styles from './controls.module.css'

/** One row at first; grows with its text, then scrolls. */
export function ComposerTextarea({ className, ...rest }: ComponentProps<'textarea'> & { value: string }) {
  return <textarea rows={1} {...rest} className={classes(styles.composer, className)} />
}
