import { Link } from 'react-router'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { counted } from '../../../lib/counted.ts'
import styles from '../actions.module.css'
import type { CardProps } from './cards.ts'

export const PlanCard = ({
  payload: { contract, plans, trees },
  item: { id, missionId },
}: CardProps<'approve_initiative_plan'>) => (
  <>
    <Facts>
      <Fact label="Goal">{contract.target}</Fact>
      <Fact label="Done when">{contract.closeCondition || '—'}</Fact>
      <Fact label={counted(plans.length, 'document')}>
        <Titles of={plans} />
      </Fact>
      <Fact label={counted(trees.length, 'task')}>
        <Titles of={trees} />
      </Fact>
    </Facts>
    <Link to={`/initiatives/${missionId}/plan/${id}`} className={styles.review}>
      Review the full plan →
    </Link>
  </>
)

const Titles = ({ of }: { of: { title: string }[] }) => (
  <ul>
    {of.map(({ title }, index) => (
      <li key={index}>{title}</li>
    ))}
  </ul>
)
