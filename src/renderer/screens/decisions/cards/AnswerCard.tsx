import { socialPlatformName } from '@quorvane/operating-contracts'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { SeenText } from '../../../components/SeenText.tsx'
import type { CardProps } from './card-props.ts'
import { Written } from './Written.tsx'

export const AnswerCard = ({ payload: { to, platform, text } }: CardProps<'answer_on_network'>) => (
  <Facts>
    <Fact label="To">
      <SeenText text={to} />
    </Fact>
    <Fact label="On">{socialPlatformName(platform)}</Fact>
    <Fact label="Answer">
      <Written text={text} />
    </Fact>
  </Facts>
)
