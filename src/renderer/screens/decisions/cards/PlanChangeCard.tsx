import { PlanEdits } from '../PlanEdits.tsx'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'
import { Reason } from './Written.tsx'

/** In the room one can also ask for another change. */
export const PlanChangeCard = ({ payload, item }: CardProps<'change_initiative_plan'>) => (
  <Covers
    item={item}
    link={
      item.missionId
        ? { to: `/initiatives/${item.missionId}?review=action-${item.id}`, label: 'Open the initiative' }
        : null
    }
    words={<PlanEdits change={payload} whole />}
  >
    <Reason text={payload.summary} />
  </Covers>
)
