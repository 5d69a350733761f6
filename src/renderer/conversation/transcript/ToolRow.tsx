import { ChevronRight } from 'lucide-react'
import { type ReactNode, useId } from 'react'
import { SeenText } from '../../components/SeenText.tsx'
import { useUnfolded } from '../stream/unfolded.ts'
import styles from './transcript.module.css'

/** One call of the agent's tools: a line that unfolds to what it brought. */
export function ToolRow({
  tool,
  meta,
  at,
  body = null,
}: {
  tool: string
  meta: string | null
  at: string
  body?: ReactNode
}) {
  const [open, toggle] = useUnfolded('tool')
  const bodyId = useId()
  return (
    <div className={styles.tool}>
      <button
        type="button"
        disabled={!body}
        aria-expanded={body ? open : undefined}
        aria-controls={body && open ? bodyId : undefined}
        className={styles.toolLine}
        onClick={toggle}
      >
        {body ? (
          <ChevronRight size={13} aria-hidden="true" className={styles.chevron} />
        ) : (
          <i aria-hidden="true" className={styles.dot} />
        )}
        <span className={styles.toolName}>
          <SeenText text={tool} />
        </span>
        {meta && (
          <span className={styles.meta} data-failed={meta === 'error' || undefined}>
            {meta}
          </span>
        )}
        <time className={styles.at}>{at}</time>
      </button>
      {body && open && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
        <pre id={bodyId} tabIndex={0} className={styles.body}>
          {body}
        </pre>
      )}
    </div>
  )
}
