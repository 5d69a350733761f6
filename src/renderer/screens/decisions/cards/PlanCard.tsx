import { Fact, Facts } from '../../../components/Facts.tsx'
import { counted } from '../../../lib/counted.ts'
import { Covers } from './Covers.tsx'
import type { CardProps } from './card-props.ts'
import { Written } from './Written.tsx'

export const PlanCard = ({
  payload: { contract, plans, trees },
  item,
}: CardProps<'approve_initiative_plan'>) => (
  <Covers
    // Its page stands in its initiative; without one, everything is read here.
    outline={item.missionId !== null}
    item={item}
    link={
      item.missionId
        ? { to: `/initiatives/${item.missionId}/plan/${item.id}`, label: 'Review the full plan →' }
        : null
    }
  >
    <Facts>
      <Fact label="Goal">
        <Written text={contract.target} />
      </Fact>
      <Fact label="Done when">
        <Written text={contract.closeCondition || '—'} />
      </Fact>
      <Fact label={counted(plans.length, 'document')}>
        <Titles of={plans} />
      </Fact>
      <Fact label={counted(trees.length, 'task')}>
        <Titles of={trees} />
      </Fact>
    </Facts>
  </Covers>
)

const Titles = ({ of }: { of: { title: string }[] }) => (
  <ul>
    {of.map(({ title }, index) => (
      <li key={index}>
        <Written text={title} />
      </li>
    ))}
  </ul>
)
