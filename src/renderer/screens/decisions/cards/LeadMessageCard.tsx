import { socialPlatformName } from '@quorvane/operating-contracts'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { SeenText } from '../../../components/SeenText.tsx'
import type { CardProps } from './card-props.ts'
import { Written } from './Written.tsx'

export const LeadMessageCard = ({ payload: { letter } }: CardProps<'send_lead_message'>) => (
  <Facts>
    <Fact label="To">
      <SeenText text={letter.to} />
    </Fact>
    {'platform' in letter ? (
      <Fact label="On">{socialPlatformName(letter.platform)}</Fact>
    ) : (
      <Fact label="Subject">
        <Written text={letter.subject} />
      </Fact>
    )}
    <Fact label="Message">
      <Written text={letter.text} />
    </Fact>
  </Facts>
)
