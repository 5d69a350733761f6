import type { CaseFinding, SourceStatus } from '@quorvane/api-server'
import { ArrowUpRight, Clock, LoaderCircle } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Section } from '../../components/Section.tsx'
import { useInvestigateCase } from '../../data/cases.data.ts'
import type { CxCase } from '../../data/cases.model.ts'
import { CaseStatusRecommendation } from './CaseStatusRecommendation.tsx'
import { CxProductHandoff } from './CxProductHandoff.tsx'
import type { CaseActions } from './case-actions.data.ts'
import styles from './findings.module.css'
import marks from './marks.module.css'
import type { useStatusChange } from './use-status-change.ts'

export interface InvestigationProps {
  record: CxCase
  actions: CaseActions
  status: ReturnType<typeof useStatusChange>
  /** Why no status can be set in the source. */
  blocked: string | null
  busy: boolean
}

const CLOSED: SourceStatus = { value: 'closed', category: 'closed' }

/** What the support agent found, asks, and handed on. */
export function CaseInvestigation({ record, actions, status, blocked, busy }: InvestigationProps) {
  const { id, triage, source, investigation, title, missionId, assessment, work } = record
  const start = useInvestigateCase()
  const groups = (triage?.groups ?? []).filter(({ caseIds }) => caseIds.includes(id))
  const runUrl = triage?.automationRunId && `/automations/runs/${encodeURIComponent(triage.automationRunId)}`
  const url = investigation?.href ?? runUrl ?? undefined
  const initiative = new URLSearchParams({ caseId: id, objective: title })
  const statuses = actions.capabilities?.statuses ?? []
  // Where the source keeps no status, the case closes here.
  const closesHere = Boolean(work && actions.capabilities) && !statuses.length
  return (
    <div className={styles.findings}>
      <CaseStatusRecommendation
        caseId={id}
        digest={triage}
        sourceRevision={source?.revision ?? null}
        currentStatus={closesHere && work?.state === 'resolved' ? CLOSED : (source?.status ?? null)}
        statuses={closesHere ? [CLOSED] : statuses}
        disabledReason={closesHere ? null : blocked}
        busy={busy || status.resolving}
        onApply={closesHere ? status.close : status.setStatus}
        investigationUrl={url}
      />
      <CxFounderQuestions
        questions={groups.flatMap(({ founderQuestions }) => founderQuestions ?? [])}
        investigationUrl={url}
      />
      <Section
        label="Findings"
        right={<InvestigationControl record={record} start={start} url={url} isKnown={groups.length > 0} />}
      >
        <div className={styles.finding}>
          {start.error && (
            <p role="alert" className={styles.fault}>
              {start.error}
            </p>
          )}
          {groups.map((group, index) => (
            <Finding key={index} group={group} caseId={id} />
          ))}
          {groups.length === 0 && (
            <p className={styles.quiet}>
              {assessment.nextStep || 'This case has not been investigated yet.'}
            </p>
          )}
          {triage?.automationRunId && url && (
            <Link to={url} className={styles.link}>
              View findings and evidence <ArrowUpRight size={14} aria-hidden="true" />
            </Link>
          )}
        </div>
      </Section>
      <Section label="Linked work">
        {missionId ? (
          <Link to={`/initiatives/${missionId}`} className={styles.link}>
            Open initiative
          </Link>
        ) : (
          <Link to={`/initiatives/new?${initiative}`} className={styles.link}>
            Start an Initiative from this case
          </Link>
        )}
      </Section>
    </div>
  )
}

function Finding({ group, caseId }: { group: CaseFinding; caseId: string }) {
  const { summary, verification, replyOmissions = [], closureReason } = group
  return (
    <div className={styles.finding}>
      <p>{summary}</p>
      <CxProductHandoff group={group} />
      {verification?.status === 'needs_evidence' && (
        <details>
          <summary>Verification needs attention</summary>
          <p>Draft replies and proposed actions are withheld until these checks are resolved.</p>
          <ul>
            {verification.notes?.map((note, index) => (
              <li key={index}>{note}</li>
            ))}
          </ul>
        </details>
      )}
      {verification?.status === 'verified' &&
        replyOmissions
          .filter(omission => omission.caseId === caseId)
          .map(({ reason }) => (
            <p key={reason} className={styles.quiet}>
              No reply proposed: {reason}
            </p>
          ))}
      {closureReason && <p className={styles.quiet}>Closure is recommended.</p>}
    </div>
  )
}

interface ControlProps {
  record: CxCase
  start: ReturnType<typeof useInvestigateCase>
  url: string | undefined
  isKnown: boolean
}

function InvestigationControl({ record: { id, investigation }, start, url, isKnown }: ControlProps) {
  switch (investigation?.status) {
    case 'running':
      return (
        <Link to={url ?? '/automations'} title={investigation.activity} className={styles.link}>
          <span className={marks.investigation} data-status="running">
            <LoaderCircle size={12} aria-hidden="true" />
            Investigating
          </span>
          <ArrowUpRight size={14} aria-hidden="true" />
        </Link>
      )
    case 'queued':
      return (
        <Button size="small" disabled>
          <Clock size={12} aria-hidden="true" />
          Queued
        </Button>
      )
    default: {
      const hasFailed = investigation?.status === 'failed'
      return (
        <Button
          size="small"
          variant={hasFailed ? 'danger' : 'secondary'}
          busy={start.investigating}
          busyLabel="Starting…"
          // What went wrong stands under the heading.
          onClick={() => start.investigate(id).catch(() => {})}
        >
          {hasFailed ? 'Retry investigation' : isKnown ? 'Investigate again' : 'Investigate'}
        </Button>
      )
    }
  }
}

export function CxFounderQuestions(props: {
  questions?: readonly string[]
  investigationUrl?: string | undefined
}) {
  const { questions = [], investigationUrl } = props
  const asked = [...new Set(questions)]
  if (!asked.length) return null
  return (
    <section aria-label="Questions for you" className={styles.questions}>
      <h3>{asked.length === 1 ? 'Question for you' : 'Questions for you'}</h3>
      {asked.map(question => (
        <p key={question}>{question}</p>
      ))}
      {investigationUrl ? (
        <Link to={investigationUrl} className={styles.link}>
          Answer in investigation →
        </Link>
      ) : (
        <p className={styles.quiet}>Reply in the investigation conversation to clarify this.</p>
      )}
    </section>
  )
}
