import type { ComponentProps, ReactNode } from 'react'
import { DECIDES } from '../lib/moved-buttons.ts'
import { classes } from './classes.ts'
import styles from './DecisionCard.module.css'
import { SeenText } from './SeenText.tsx'

export interface DecisionCardProps extends Omit<ComponentProps<'article'>, 'title' | 'about'> {
  as?: 'article' | 'section'
  title: string
  /** Where it comes from, and since when. */
  about?: ReactNode
  /** What stands at the end of its head. */
  mark?: ReactNode
  /** It stands among other things, and must be seen there. */
  waits?: boolean
}

/**
 * The one face of whatever waits for the founder's word: what it is, what a yes does, what it covers, and at its end
 * the buttons, yes last.
 */
export const DecisionCard = ({
  as: Element = 'section',
  title,
  about,
  mark,
  waits = false,
  className,
  children,
  ...rest
}: DecisionCardProps) => (
  <Element {...rest} {...DECIDES} className={classes(styles.card, className)} data-waits={waits || undefined}>
    <header className={styles.head}>
      <b>
        <SeenText prose text={title} />
      </b>
      <span>{about}</span>
      {mark}
    </header>
    {children}
  </Element>
)
