import { RuleChangeDiff } from '../RuleChangeDiff.tsx'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'
import { Reason } from './Written.tsx'

export const RuleChangeCard = ({
  payload: { reason, before, after },
  item,
}: CardProps<'update_operating_document'>) => (
  <Covers item={item} words={<RuleChangeDiff before={before} after={after} />}>
    <Reason text={reason} />
  </Covers>
)
