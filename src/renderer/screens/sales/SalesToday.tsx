import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, IconButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Empty } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import type { useSalesActions } from '../../data/sales.data.ts'
import { type AudienceRecord, audienceName } from '../../data/sales.model.ts'
import { formatDate } from '../../lib/dates.ts'
import type { LeadViewProps } from './lead-view.ts'
import styles from './Sales.module.css'
import { DueChip, FitBadge } from './SalesMarks.tsx'
import { canMarkNoResponse, type Lead, latestReply, todayOrder, todaySections } from './sales-view.ts'

interface SalesTodayProps extends LeadViewProps {
  audiences: readonly AudienceRecord[]
  showAudience: boolean
  moving: boolean
  onMove: ReturnType<typeof useSalesActions>['move']
}

/** What needs the founder today, the most urgent first. */
export function SalesToday(props: SalesTodayProps) {
  const { leads, pipeline, today, audiences, showAudience, moving, openId } = props
  const sections = todaySections(leads, pipeline, today)
  const order = todayOrder(sections)
  if (!order.length)
    return <Empty title="Nothing is due.">A lead stands here on the day of its next step.</Empty>

  const open = (lead: Lead) => props.onOpen(lead.id, order)
  // A refusal stands at the head of the page.
  const move = ({ id, revision }: Lead, type: 'qualify' | 'disqualify' | 'no_response') =>
    void props.onMove({ recordId: id, expectedRevision: revision, event: { type } }).catch(() => {})
  const review = (lead: Lead) => (
    <Button size="small" onClick={() => open(lead)}>
      Review and send
    </Button>
  )
  const section = (
    label: string,
    rows: readonly Lead[],
    row: (lead: Lead) => { detail: ReactNode; marks?: ReactNode; actions?: ReactNode },
  ) =>
    rows.length > 0 && (
      <Section label={<Counted label={label} count={rows.length} />}>
        <List lines="wrapped" columns="auto minmax(88px, auto)">
          {rows.map(lead => {
            const { detail, marks, actions } = row(lead)
            const from = [
              lead.source.label,
              showAudience && lead.audienceId && audienceName(audiences, lead.audienceId),
            ]
              .filter(Boolean)
              .join(' · ')
            return (
              <ListRow
                key={lead.id}
                lead={<FitBadge fit={lead.fit} />}
                title={lead.title}
                detail={detail}
                cells={[
                  <span key="from" title={from} className={styles.from}>
                    {from}
                  </span>,
                  <span key="marks" className={styles.marks}>
                    {marks}
                  </span>,
                ]}
                current={lead.id === openId}
                onOpen={() => open(lead)}
                actions={actions}
              />
            )
          })}
        </List>
      </Section>
    )

  return (
    <div className={styles.queue}>
      {section('Replies', sections.replies, lead => ({
        detail: [!lead.unansweredReply && lead.agreedStep, latestReply(lead) ?? lead.note]
          .filter(Boolean)
          .join(' · '),
        marks: <DueChip lead={lead} pipeline={pipeline} today={today} />,
      }))}
      {section('Follow-ups due', sections.followUps, lead => ({
        detail: [
          `Touch ${lead.touches} of ${pipeline.cadenceDays.length}`,
          ...lead.sentAt.slice(-1).map(at => `sent ${formatDate(at)}`),
          ...(lead.notDelivered ? [lead.notDelivered] : []),
          ...(lead.agreedStep ? [lead.agreedStep] : []),
        ].join(' · '),
        marks: <DueChip lead={lead} pipeline={pipeline} today={today} />,
        actions: canMarkNoResponse(lead, pipeline, today) ? (
          <Button size="small" disabled={moving} onClick={() => move(lead, 'no_response')}>
            Mark no response
          </Button>
        ) : (
          review(lead)
        ),
      }))}
      {section('First messages', sections.firstMessages, lead => ({
        detail: lead.note,
        marks: (
          <>
            {!lead.email && <Chip>No email</Chip>}
            {lead.hasDraft && <Chip tone="amb">Draft ready</Chip>}
          </>
        ),
        actions: review(lead),
      }))}
      {section('New finds', sections.newFinds, lead => ({
        detail: lead.note,
        actions: (
          <>
            <IconButton
              label="Disqualify"
              data-tooltip="Disqualify"
              disabled={moving}
              onClick={() => move(lead, 'disqualify')}
            >
              <X aria-hidden="true" />
            </IconButton>
            <Button size="small" disabled={moving} onClick={() => move(lead, 'qualify')}>
              Qualify
            </Button>
          </>
        ),
      }))}
    </div>
  )
}

const Counted = ({ label, count }: { label: string; count: number }) => (
  <>
    {label} <span className={styles.count}>{count}</span>
  </>
)
