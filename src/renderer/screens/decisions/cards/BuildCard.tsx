import { Link } from 'react-router'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { ExactText } from '../../../components/markdown/ExactText.tsx'
import styles from '../actions.module.css'
import type { CardProps } from './cards.ts'

export const BuildCard = ({
  payload: { description, outcome, acceptanceCriteria, workingDirectory, workItemId },
}: CardProps<'start_build'>) => (
  <>
    <Facts>
      <Fact label="Task">
        <ExactText lite md={description || '—'} />
      </Fact>
      {outcome.trim() && (
        <Fact label="Outcome">
          <ExactText lite md={outcome} />
        </Fact>
      )}
      <Fact label="Acceptance criteria">
        <ExactText lite md={acceptanceCriteria || '—'} />
      </Fact>
      {workingDirectory && (
        <Fact label="Folder">
          <code>{workingDirectory}</code>
        </Fact>
      )}
    </Facts>
    <Link to={`/product/${encodeURIComponent(workItemId)}`} className={styles.review}>
      Open the item
    </Link>
  </>
)
