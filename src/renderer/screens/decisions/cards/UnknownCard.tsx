import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'
import { ExactRecord } from './ExactRecord.tsx'

/** Nothing is known of it but what it says. */
export const UnknownCard = ({ payload, item }: CardProps<'unknown'>) => (
  <Covers item={item}>
    {item.detail && <p>{item.detail}</p>}
    <ExactRecord value={payload} />
  </Covers>
)
