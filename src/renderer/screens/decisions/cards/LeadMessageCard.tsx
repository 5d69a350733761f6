import { Fact, Facts } from '../../../components/Facts.tsx'
import styles from '../actions.module.css'
import type { CardProps } from './card-props.ts'

export const LeadMessageCard = ({
  payload: {
    letter: { to, subject, text },
  },
}: CardProps<'send_lead_message'>) => (
  <Facts>
    <Fact label="To">{to}</Fact>
    <Fact label="Subject">{subject}</Fact>
    <Fact label="Message">
      <span className={styles.written}>{text}</span>
    </Fact>
  </Facts>
)
