import { Fact, Facts } from '../../../components/Facts.tsx'
import styles from '../actions.module.css'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'

export const CaseCard = ({
  payload: {
    toolInput: { command, customer, caseId, caseTitle },
  },
  item,
}: CardProps<'act_on_case'>) => (
  <Covers
    item={item}
    link={{
      to: `/operations/cases/${encodeURIComponent(caseId)}?review=action-${item.id}`,
      label: 'Open the case',
    }}
    words={
      <Facts>
        {command.kind === 'send_reply' ? (
          <Fact label="Reply">
            <span className={styles.written}>{command.content}</span>
          </Fact>
        ) : (
          <Fact label="Status">{command.status}</Fact>
        )}
      </Facts>
    }
  >
    <Facts>
      <Fact label="Case">{caseTitle || '—'}</Fact>
      <Fact label="Customer">{customer || '—'}</Fact>
    </Facts>
  </Covers>
)
