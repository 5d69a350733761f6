import type { ObservationCheck } from '@quorvane/api-server'
import { Button } from '../../../components/Button.tsx'
import { MarkdownLite } from '../../../components/markdown/Markdown.tsx'
import { observationTime } from '../../../data/observations.model.ts'
import { Verdict } from '../Verdict.tsx'
import styles from './room.module.css'
import type { ObservationRoomState } from './use-room.ts'

export function checkKindLabel(kind: ObservationCheck['kind']): string {
  if (kind === 'exploratory') return 'Exploratory read'
  return kind === 'manual' ? 'Manual check' : 'Scheduled check'
}

/** Stands above a past check, so that nobody takes it for the present. */
export function PastCheckBanner({ room, onReturn }: { room: ObservationRoomState; onReturn(): void }) {
  const { shown: check, hasMore, loadingMore, talkedAbout, requested } = room
  const words = check
    ? `Saved ${checkKindLabel(check.kind).toLowerCase()} · ${observationTime(check.checkedAt)}`
    : hasMore || loadingMore
      ? 'Looking for the saved check…'
      : talkedAbout?.id === requested && talkedAbout?.status === 'Failed'
        ? 'This check failed before a result was saved. See its log below.'
        : 'This check could not be found in the saved history.'
  return (
    <div role="status" className={styles.banner}>
      <span>{words}</span>
      <Button size="small" onClick={onReturn}>
        Current observation
      </Button>
    </div>
  )
}

export function OverallFinding({ room: { shown: check, record } }: { room: ObservationRoomState }) {
  const isPlanned = record.config.observation.status === 'planned'
  const unread = check?.sourceErrors.length ?? 0
  const reason = check?.attention.reason
  return (
    <section aria-label="Overall finding" className={styles.finding}>
      <p className={styles.facts}>
        <Verdict overall={check?.overall} large />
        {check && (
          <span>
            {observationTime(check.checkedAt)} · {checkKindLabel(check.kind)}
          </span>
        )}
        {unread > 0 && (
          <span className={styles.amb}>
            {unread} {unread === 1 ? 'measure' : 'measures'} could not be read
          </span>
        )}
      </p>
      {check ? (
        <>
          {reason && reason !== check.headline && <p className={styles.crit}>{reason}</p>}
          <p className={styles.headline}>{check.headline || check.nextAction || check.summary}</p>
          {check.headline && check.nextAction && <p className={styles.next}>Next: {check.nextAction}</p>}
          {check.notes && <p className={styles.words}>Notes: {check.notes}</p>}
          <details>
            <summary>Interpretation</summary>
            <MarkdownLite md={check.summary} />
          </details>
        </>
      ) : (
        <p className={styles.dim}>
          {isPlanned
            ? 'Save your measures and launch date, then start observing.'
            : 'Run a check to read every measure and record a finding.'}
        </p>
      )}
    </section>
  )
}
