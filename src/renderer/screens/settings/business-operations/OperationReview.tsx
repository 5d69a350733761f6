import { fieldsToFill, type OperationPreparation, type OperationTarget } from '@quorvane/operating-contracts'
import { SeenText } from '../../../components/SeenText.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import styles from './operations.module.css'
import { usePreparationExpired } from './preparation-expired.ts'

/** Exactly what an operation would do, and to which record as it stood when that was prepared. */
export function OperationReview({
  preparation,
  showExpiry = true,
}: {
  preparation: OperationPreparation
  showExpiry?: boolean
}) {
  const { definition, target, arguments: given, expiresAt } = preparation
  const { title, description } = definition.contract
  return (
    <section aria-label="Operation review" className={styles.review}>
      <div>
        <b className={styles.title}>{title}</b>
        <p className={styles.about}>{description}</p>
      </div>
      <div className={styles.target}>
        <b>{target.label}</b>
        <code>{target.id}</code>
        <TargetFacts target={target} />
      </div>
      <dl className={styles.facts}>
        {fieldsToFill(definition.contract).map(({ key, label }) => (
          <div key={key}>
            <dt>{label}</dt>
            <dd>
              {Object.hasOwn(given, key) ? <SeenText prose text={String(given[key])} /> : <i>Not provided</i>}
            </dd>
          </div>
        ))}
      </dl>
      {showExpiry && <Expiry expiresAt={expiresAt} />}
    </section>
  )
}

const Expiry = ({ expiresAt }: { expiresAt: string }) =>
  usePreparationExpired(expiresAt) ? (
    <p className={styles.critical}>This preparation expired. Prepare a new review.</p>
  ) : (
    <p className={styles.quiet}>Review expires {formatDateTime(expiresAt)}.</p>
  )

export const TargetFacts = ({ target }: { target: OperationTarget }) => (
  <dl className={styles.facts}>
    {Object.entries(target.facts).map(([key, value]) => (
      <div key={key}>
        <dt>{key.replaceAll('_', ' ')}</dt>
        <dd>{value ?? <i>Empty</i>}</dd>
      </div>
    ))}
  </dl>
)
