import { money } from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { Fact, Facts } from '../../../components/Facts.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import styles from '../actions.module.css'
import type { CardProps } from './card-props.ts'

export const AllowanceCard = ({ payload: { allowance } }: CardProps<'allow_creative_run'>) => (
  <>
    <Facts>
      <Fact label="Most in total">{money(allowance.maxCostCents, 'USD')}</Fact>
      <Fact label="Videos">{allowance.maxAttempts}</Fact>
      <Fact label="Models">{allowance.allowedModels.join(', ')}</Fact>
      <Fact label="Until">{formatDateTime(allowance.expiresAt)}</Fact>
    </Facts>
    <Link to={`/video/runs/${encodeURIComponent(allowance.subjectId)}`} className={styles.review}>
      Open the production →
    </Link>
  </>
)
