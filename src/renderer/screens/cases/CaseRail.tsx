import type { SourceStatus } from '@quorvane/api-server'
import { RefreshCw } from 'lucide-react'
import { type CSSProperties, useState } from 'react'
import { IconButton } from '../../components/Button.tsx'
import { Fact, Facts } from '../../components/Facts.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { type CxCase, cxOutcomeLabel, cxStatusLabel } from '../../data/cases.model.ts'
import { formatDate, formatDateTime } from '../../lib/dates.ts'
import { CaseActivity } from './CaseActivity.tsx'
import { CaseCloseAction } from './CaseCloseAction.tsx'
import { CaseInvestigation, type InvestigationProps } from './CaseInvestigation.tsx'
import styles from './workspace.module.css'

const VIEWS = [
  { value: 'investigation', label: 'Investigation' },
  { value: 'activity', label: 'Activity' },
] as const

interface Props extends InvestigationProps {
  percent: number
  onRefresh(): void
}

/** The founder's side of a case. */
export function CaseRail(props: Props) {
  const { record, percent, onRefresh } = props
  const [view, setView] = useState<(typeof VIEWS)[number]['value']>('investigation')
  return (
    <section
      id="cx-case-panel"
      aria-label="Case details"
      className={styles.rail}
      style={{ '--rail-percent': percent } as CSSProperties}
    >
      <div className={styles.views}>
        <Tabs label="Case detail views" look="switch" tabs={VIEWS} value={view} onChange={setView} />
        <IconButton label="Refresh case" onClick={onRefresh}>
          <RefreshCw aria-hidden="true" />
        </IconButton>
      </div>
      <StatusSection {...props} />
      {view === 'investigation' ? <CaseInvestigation {...props} /> : <CaseActivity record={record} />}
    </section>
  )
}

function StatusSection({ record, actions, status, blocked, busy }: InvestigationProps) {
  const { capabilities } = actions
  const statuses = capabilities?.statuses ?? []
  const current = record.source?.status ?? null
  const isListed = !current || statuses.some(({ value }) => value === current.value)
  const options: SourceStatus[] = isListed ? statuses : [current, ...statuses]
  const isResolved = record.work?.state === 'resolved'
  // The customer wrote again where the source still calls it closed: there is nothing more to close there.
  const wasClosed = current?.category === 'closed' && !isResolved
  const closesHere = Boolean(record.work && capabilities) && (!statuses.length || wasClosed)
  return (
    <div className={styles.state}>
      <span className={styles.label}>Status</span>
      <div className={styles.controls}>
        <StudioSelect
          ariaLabel="Case status"
          fullWidth
          placeholder="Unknown status"
          value={current?.value ?? ''}
          disabled={Boolean(blocked) || !statuses.length || busy}
          options={options.map(option => ({ value: option.value, label: cxStatusLabel(option) }))}
          onChange={status.setStatus}
        />
        <CaseCloseAction
          currentStatus={current}
          statuses={closesHere ? [] : statuses}
          disabledReason={blocked}
          busy={busy || status.resolving}
          onClose={status.setStatus}
          onResolve={closesHere ? status.close : undefined}
          resolved={isResolved}
        />
      </div>
      <CaseFacts record={record} />
      {!capabilities?.available && !actions.loading && (
        <p className={styles.quiet}>
          {actions.error ?? (capabilities?.reason || 'This source does not support case actions.')}
        </p>
      )}
    </div>
  )
}

function CaseFacts({ record: { customerRef, checkBack, work, source } }: { record: CxCase }) {
  return (
    <Facts>
      {customerRef && <Fact label="Customer">{customerRef}</Fact>}
      {checkBack && (
        <Fact label="Next step">
          Waiting on {checkBack.on === 'fix' ? 'a fix' : 'the customer'} until {formatDate(checkBack.until)}:{' '}
          {checkBack.note}
        </Fact>
      )}
      {work?.state === 'resolved' && work.outcome && (
        <Fact label="Outcome">{cxOutcomeLabel(work.outcome)}</Fact>
      )}
      {source?.lastSyncedAt && <Fact label="Last synced">{formatDateTime(source.lastSyncedAt)}</Fact>}
    </Facts>
  )
}
