import { useMemo } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { inline } from '../../../components/markdown/Markdown.tsx'
import styles from './plan.module.css'
import { planExcerpt } from './plan-excerpt.ts'

/** The beginning of a plan and the way into the whole text. */
export function PlanExcerpt({ content, onRead }: { content: string; onRead(): void }) {
  const { lead, sections } = useMemo(() => planExcerpt(content), [content])
  if (lead === null && sections.length === 0) return null
  return (
    <div className={styles.excerpt}>
      {lead !== null && (
        // A link within it must stay a link, so it is no button; "Read the whole plan" is there for the keyboard.
        // biome-ignore lint/a11y/noStaticElementInteractions: see above
        // biome-ignore lint/a11y/useKeyWithClickEvents: see above
        <div className={styles.lead} onClick={event => event.target instanceof HTMLAnchorElement || onRead()}>
          {inline(lead)}
        </div>
      )}
      {sections.length > 0 && (
        <div className={styles.sections}>
          {sections.map((name, index) => (
            <Chip key={index}>{name}</Chip>
          ))}
        </div>
      )}
    </div>
  )
}

export const ReadWhole = ({ thing, onRead }: { thing: 'plan' | 'document'; onRead(): void }) => (
  <Button variant="quiet" size="small" className={styles.whole} onClick={onRead}>
    Read the whole {thing} →
  </Button>
)
