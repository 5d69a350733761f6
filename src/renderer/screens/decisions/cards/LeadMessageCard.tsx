import { socialPlatformName } from '@quorvane/operating-contracts'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { SeenText } from '../../../components/SeenText.tsx'
import styles from '../actions.module.css'
import type { CardProps } from './card-props.ts'

export const LeadMessageCard = ({ payload: { letter } }: CardProps<'send_lead_message'>) => (
  <Facts>
    <Fact label="To">
      <SeenText text={letter.to} />
    </Fact>
    {'platform' in letter ? (
      <Fact label="On">{socialPlatformName(letter.platform)}</Fact>
    ) : (
      <Fact label="Subject">{letter.subject}</Fact>
    )}
    <Fact label="Message">
      <span className={styles.written}>{letter.text}</span>
    </Fact>
  </Facts>
)
