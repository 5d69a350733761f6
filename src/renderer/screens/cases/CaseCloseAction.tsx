import type { SourceStatus } from '@quorvane/api-server'
import { Check } from 'lucide-react'
import { Button } from '../../components/Button.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { cxStatusLabel, preferredClosedStatus } from '../../data/cases.model.ts'

interface Props {
  currentStatus: SourceStatus | null
  statuses: readonly SourceStatus[]
  disabledReason: string | null
  busy: boolean
  onClose(value: string): void
  /** Closes the case here alone, where the source keeps no status. */
  onResolve?: (() => void) | undefined
  resolved?: boolean
}

export function CaseCloseAction(props: Props) {
  const { currentStatus, statuses, disabledReason, busy, onClose, onResolve, resolved = false } = props
  const closed = statuses.filter(({ category }) => category === 'closed')
  const button = (label: string, title: string, press?: () => void) => (
    <Button title={title} disabled={!press} onClick={press}>
      <Check size={14} aria-hidden="true" />
      {label}
    </Button>
  )
  if (!closed.length && onResolve)
    return resolved
      ? button('Closed', 'Case is closed.')
      : button('Close case', 'Close this case in Quorvane', busy ? undefined : onResolve)

  const target = preferredClosedStatus(statuses)
  const isClosed =
    currentStatus && (target ? target.value === currentStatus.value : currentStatus.category === 'closed')
  if (isClosed) {
    const label = cxStatusLabel(statuses.find(({ value }) => value === currentStatus.value) ?? currentStatus)
    return button(label, `Report is already ${label.toLowerCase()}.`)
  }
  const blocked = disabledReason ?? (closed.length ? null : 'This source does not offer a closed status.')
  const title = blocked ?? 'Close this report'
  const isOff = Boolean(blocked) || busy
  if (!target && closed.length > 1)
    return (
      <StudioSelect
        ariaLabel="Close report"
        placeholder="Close report"
        title={title}
        value=""
        disabled={isOff}
        options={closed.map(status => ({ value: status.value, label: cxStatusLabel(status) }))}
        onChange={onClose}
      />
    )
  return button('Close report', title, isOff || !target ? undefined : () => onClose(target.value))
}
