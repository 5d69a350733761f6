import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { type CxInboxItem, caseLabel, cxWaitingAge } from '../../data/cases.model.ts'
import { formatDate, formatDateTime } from '../../lib/dates.ts'
import { authorName, CaseInvestigationStatus, CaseStatus } from './CaseMarks.tsx'
import styles from './queue.module.css'

const URGENT = ['high', 'urgent', 'critical']

interface Props {
  items: readonly CxInboxItem[]
  activeId: string | null
  onOpen(id: string): void
}

/** In the server's order. */
export const CaseList = ({ items, activeId, onOpen }: Props) => (
  <List label="Cases" lines="under" follow={activeId !== null}>
    {items.map(item => (
      <ListRow
        key={item.id}
        marks={{ 'data-case-link': item.id }}
        to={`/operations?case=${encodeURIComponent(item.id)}`}
        onOpen={() => onOpen(item.id)}
        current={item.id === activeId}
        lead={<CaseStatus status={item.sourceStatus} />}
        title={item.title}
        detail={<Detail item={item} />}
        cells={[<CaseDate key="date" item={item} />]}
      />
    ))}
  </List>
)

function Detail({ item }: { item: CxInboxItem }) {
  const { latestMessage, preview, customerRef, topic, unansweredAt, investigation } = item
  return (
    <>
      <span className={styles.line}>
        {latestMessage
          ? `${latestMessage.writer ?? authorName(latestMessage.author)}: ${latestMessage.content}`
          : preview || customerRef || 'No message yet'}
      </span>
      <span className={styles.meta}>
        {topic && <span>{caseLabel(topic)}</span>}
        {unansweredAt && <span>{cxWaitingAge(unansweredAt)}</span>}
        <CaseInvestigationStatus investigation={investigation} />
      </span>
    </>
  )
}

function CaseDate({ item: { latestMessage, reportedAt, priority } }: { item: CxInboxItem }) {
  const at = latestMessage?.at ?? reportedAt
  const urgency = priority && URGENT.includes(priority.toLowerCase()) && `${caseLabel(priority)} priority`
  return (
    <span className={styles.date} title={at ? formatDateTime(at) : 'Unknown date'}>
      {urgency && (
        <span role="img" aria-label={urgency} title={urgency}>
          ↑
        </span>
      )}
      {at ? formatDate(at) : '—'}
    </span>
  )
}
