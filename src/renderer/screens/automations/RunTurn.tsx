import type { AutomationRun } from '@quorvane/api-server'
import { useId } from 'react'
import { Link } from 'react-router'
import { MarkdownLite } from '../../components/markdown/Markdown.tsx'
import { RunStatus } from '../../conversation/status/RunStatus.tsx'
import { SavedWords } from '../../conversation/transcript/SavedWords.tsx'
import { formatDateTime } from '../../lib/dates.ts'
import styles from './AutomationRoom.module.css'

export const isActive = ({ status }: { status: string }) => ['Queued', 'Running', 'Waiting'].includes(status)

export function RunTurn({ run, number }: { run: AutomationRun; number: number }) {
  const heading = useId()
  const { status, createdAt, finishedAt, objective, artifactIds, artifactTitles, transcript } = run
  const { messages, evidenceIds } = transcript
  const evidence = [...new Set([...evidenceIds, ...artifactIds])]
  const pageOf = (id: string) => {
    const version = run.earlierVersions[id]
    return `/artifacts/${id}${version ? `?v=${version}` : ''}`
  }
  const isSaid = messages.some(({ role, text }) => role === 'user' && text === objective)
  return (
    <section aria-labelledby={heading} className={styles.turn}>
      <header className={styles.head}>
        <h2 id={heading}>Turn {number}</h2>
        <RunStatus status={status} />
        <span className={styles.dim}>{formatDateTime(createdAt)}</span>
        {finishedAt && <span className={styles.dim}>Finished {formatDateTime(finishedAt)}</span>}
      </header>
      {objective && !isSaid && (
        <div className={styles.requested}>
          <h3>Requested</h3>
          <MarkdownLite md={objective} />
        </div>
      )}
      <SavedWords run={run} agent="Automation" />
      {evidence.length > 0 && (
        <div className={styles.evidence}>
          <h3>Saved evidence</h3>
          {evidence.map((id, index) => (
            <Link key={id} to={pageOf(id)}>
              {[`Evidence ${index + 1}`, artifactTitles[id]].filter(Boolean).join(' · ')}
            </Link>
          ))}
        </div>
      )}
    </section>
  )
}
