import type { SourceStatus, TriageDigest } from '@quorvane/api-server'
import { ArrowRight } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { cxStatusLabel, preferredClosedStatus } from '../../data/cases.model.ts'
import styles from './findings.module.css'

interface Props {
  caseId: string
  digest: TriageDigest | null
  sourceRevision: string | null
  currentStatus: SourceStatus | null
  statuses: readonly SourceStatus[]
  disabledReason: string | null
  busy: boolean
  onApply(value: string): void
  investigationUrl?: string | undefined
}

export interface StatusAdvice {
  target: SourceStatus | undefined
  label: string
  reason: string
  evidence: string[]
  /** Why it can't be applied now. */
  blocked: string | null
}

/** What the support agent advises for this case; none when there is nothing to change. */
function statusAdvice(props: Omit<Props, 'busy' | 'onApply' | 'investigationUrl'>): StatusAdvice | null {
  const { caseId, digest, sourceRevision, currentStatus, statuses, disabledReason } = props
  const groups = (digest?.groups ?? []).filter(({ caseIds }) => caseIds.includes(caseId))
  const adviceIn = (group: (typeof groups)[number]) =>
    group.statusRecommendations?.find(advice => advice.caseId === caseId)
  const group = groups.find(adviceIn) ?? groups.find(({ disposition }) => disposition === 'ready_to_close')
  if (!group) return null
  const explicit = adviceIn(group)
  const target = explicit
    ? statuses.find(({ value }) => value === explicit.status)
    : preferredClosedStatus(statuses)
  if (target && currentStatus?.value === target.value) return null
  const report = digest?.reports?.find(one => one.caseId === caseId)
  // One that came of a mention has no revision, and never another.
  const isStale = !report || report.sourceRevision !== sourceRevision
  return {
    target,
    label: target ? cxStatusLabel(target) : explicit ? cxStatusLabel({ value: explicit.status }) : 'Closed',
    reason: explicit?.reason ?? group.relevance ?? '',
    evidence: (group.evidence ?? []).filter(one => one.caseId === caseId).map(({ detail }) => detail),
    blocked:
      disabledReason ??
      (isStale
        ? 'The conversation needs a fresh review before applying this recommendation.'
        : report.readError
          ? 'Current source evidence is incomplete.'
          : target
            ? null
            : 'No source status matches this recommendation.'),
  }
}

export function CaseStatusRecommendation({ busy, onApply, investigationUrl, ...about }: Props) {
  const advice = statusAdvice(about)
  if (!advice) return null
  const { target, label, reason, evidence, blocked } = advice
  const { currentStatus, statuses } = about
  const current =
    currentStatus && (statuses.find(({ value }) => value === currentStatus.value) ?? currentStatus)
  return (
    <section id="status-recommendation" aria-label="Recommended status change" className={styles.advice}>
      <h3>Recommended status change</h3>
      <div className={styles.change}>
        <span>
          {current ? cxStatusLabel(current) : 'Unknown status'}
          <ArrowRight size={14} aria-label="to" />
          <b>{label}</b>
        </span>
        <Button
          size="small"
          disabled={Boolean(blocked) || busy}
          onClick={() => target && !blocked && onApply(target.value)}
        >
          {target?.category === 'closed' ? 'Close report' : `Apply ${label}`}
        </Button>
      </div>
      {reason && <p>{reason}</p>}
      {evidence.length > 0 && (
        <details>
          <summary>Evidence</summary>
          {evidence.map((detail, index) => (
            <p key={index}>{detail}</p>
          ))}
        </details>
      )}
      {blocked && (
        <p className={styles.quiet}>
          {blocked} {investigationUrl && <Link to={investigationUrl}>Review investigation →</Link>}
        </p>
      )}
    </section>
  )
}
