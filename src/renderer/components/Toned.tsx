import type { ReactNode } from 'react'
import type { Tone } from '../lib/tone.ts'
import styles from './text.module.css'

/** Words in a status colour, where a chip would be too loud. */
export const Toned = ({ tone, children }: { tone: Tone; children: ReactNode }) => (
  <span className={styles.toned} data-tone={tone}>
    {children}
  </span>
)
