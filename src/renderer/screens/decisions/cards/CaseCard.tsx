import { Link } from 'react-router'
import { Fact, Facts } from '../../../components/Facts.tsx'
import styles from '../actions.module.css'
import type { CardProps } from './cards.ts'

export const CaseCard = ({
  payload: {
    toolInput: { command, customer, caseId, caseTitle },
  },
  item,
}: CardProps<'act_on_case'>) => (
  <>
    <Facts>
      <Fact label="Case">{caseTitle}</Fact>
      <Fact label="Customer">{customer || '—'}</Fact>
      {command.kind === 'send_reply' ? (
        <Fact label="Reply">
          <span className={styles.written}>{command.content}</span>
        </Fact>
      ) : (
        <Fact label="Status">{command.status}</Fact>
      )}
    </Facts>
    <Link
      to={`/operations/cases/${encodeURIComponent(caseId)}?review=action-${item.id}`}
      className={styles.review}
    >
      Open the case
    </Link>
  </>
)
