import type { BuildAgent } from '@quorvane/api-server'
import { useLayoutEffect, useRef } from 'react'
import { formatDateTime } from '../../../../lib/dates.ts'
import { AgentName } from './BuildParts.tsx'
import { lineText, stepsOf } from './build-agents.ts'
import styles from './builds.module.css'

/** One agent's current turn, newest line at the bottom. */
export function AgentColumn({ agent }: { agent: BuildAgent }) {
  const log = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new line is the occasion
  useLayoutEffect(() => {
    const pane = log.current!
    pane.scrollTop = pane.scrollHeight
  }, [agent.lines.length])
  return (
    <section aria-label={`Agent: ${agent.name}`} className={styles.column}>
      <header>
        <AgentName agent={agent} />
        <span className={styles.dim}>{stepsOf(agent)}</span>
      </header>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard */}
      <div ref={log} tabIndex={0} className={styles.log}>
        {agent.lines.map((line, index) => (
          <p key={index} data-kind={line.kind}>
            <time>{formatDateTime(line.at)}</time>
            {lineText(line)}
          </p>
        ))}
        {agent.lines.length === 0 && <p className={styles.dim}>No activity in this turn yet.</p>}
      </div>
    </section>
  )
}
