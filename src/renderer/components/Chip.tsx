import type { ReactNode } from 'react'
import { TONES, type Tone } from '../lib/tone.ts'
import { classes } from './classes.ts'
import styles from './text.module.css'

/** `fill` is the loudest a status gets: dark ink on bright amber, whatever the tone. */
export function Chip({
  tone = 'mut',
  fill = false,
  children,
}: {
  tone?: Tone
  fill?: boolean
  children: ReactNode
}) {
  const known = TONES.includes(tone) ? tone : 'mut'
  return <span className={classes(styles.chip, fill ? styles.fill : styles[known])}>{children}</span>
}
