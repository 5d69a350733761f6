import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'
import { ExactRecord } from './ExactRecord.tsx'
import { Reason } from './Written.tsx'

/** Nothing is known of it but what it says. */
export const UnknownCard = ({ payload, item }: CardProps<'unknown'>) => (
  <Covers item={item}>
    <Reason text={item.detail} />
    <ExactRecord value={payload} />
  </Covers>
)
