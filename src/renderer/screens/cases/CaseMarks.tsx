import type { CaseInvestigation, SourceStatus } from '@quorvane/api-server'
import { Circle, CircleAlert, CircleCheck, CircleDashed, CircleHelp, Clock, LoaderCircle } from 'lucide-react'
import { caseLabel } from '../../data/cases.model.ts'
import styles from './marks.module.css'

export const authorName = (author: string) =>
  author === 'customer' ? 'Customer' : author === 'support' ? 'You' : 'System'

const ICONS = new Map([
  ['closed', CircleCheck],
  ['pending', CircleDashed],
  ['open', Circle],
])

export function CaseStatus({ status }: { status: SourceStatus | null }) {
  const Icon = ICONS.get(status?.category ?? '') ?? CircleHelp
  const label = status ? caseLabel(status.value) : 'Unknown status'
  return (
    <Icon
      size={15}
      role="img"
      aria-label={label}
      data-category={status?.category}
      className={styles.status}
    />
  )
}

export function CaseInvestigationStatus({ investigation }: { investigation: CaseInvestigation | null }) {
  // One that has ended well is found in the case itself.
  if (!investigation || investigation.status === 'finished') return null
  const { status, activity } = investigation
  const [Icon, word] =
    status === 'running'
      ? ([LoaderCircle, 'Investigating'] as const)
      : status === 'failed'
        ? ([CircleAlert, 'Investigation failed'] as const)
        : ([Clock, 'Queued'] as const)
  return (
    <span className={styles.investigation} data-status={status} title={activity}>
      <Icon size={12} aria-hidden="true" />
      {word}
    </span>
  )
}
