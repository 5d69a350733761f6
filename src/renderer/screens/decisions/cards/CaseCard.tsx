import { Fact, Facts } from '../../../components/Facts.tsx'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'
import { Written } from './Written.tsx'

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
            <Written text={command.content} />
          </Fact>
        ) : (
          <Fact label="Status">
            <Written text={command.status} />
          </Fact>
        )}
      </Facts>
    }
  >
    <Facts>
      <Fact label="Case">
        <Written text={caseTitle || '—'} />
      </Fact>
      <Fact label="Customer">
        <Written text={customer || '—'} />
      </Fact>
    </Facts>
  </Covers>
)
