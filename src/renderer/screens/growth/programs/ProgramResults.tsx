import type { ComparisonGroup, ProgramSnapshot } from '@quorvane/api-server'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { useContentProgramResults } from '../../../data/programs.data.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import styles from './programs.module.css'
import { accountName, metricValue } from './reading-words.ts'

const SHOWN = 10
const POOL = 3

/** What the posts of a program earned, beside each other where they can be compared. */
export function ProgramResults({ programId }: { programId: string }) {
  const { results, loading, error, retry } = useContentProgramResults(programId)
  return (
    <Section label="Post results" name="Program results">
      <div className={styles.stack}>
        <p className={styles.quiet}>
          Platform readings are observational. Acquisition by post requires a connected business source that
          supports that attribution.
        </p>
        {loading && <LoadingIndicator label="Loading post results…" />}
        {error && <Failed error={error} retry={retry} />}
        {results?.truncated ? (
          <p>
            The saved reading limit was reached. Comparisons are unavailable until the full history can be
            reviewed.
          </p>
        ) : results?.snapshots.length === 0 ? (
          <Empty>No post measurements yet.</Empty>
        ) : (
          results && (
            <>
              <div className={styles.comparisons}>
                {results.comparisons.map(group => (
                  <Comparison
                    key={`${group.programVersionId} ${group.platform} ${group.accountId} ${group.metricId}`}
                    {...group}
                  />
                ))}
              </div>
              <Snapshots snapshots={results.snapshots} />
            </>
          )
        )}
      </div>
    </Section>
  )
}

function Comparison({ platform, accountLabel, definition, unit, ...group }: ComparisonGroup) {
  const { comparable, excluded, hasPerformancePool } = group
  return (
    <article aria-label={definition} className={styles.comparison}>
      <h3>{definition}</h3>
      <p className={styles.quiet}>{accountName({ platform, accountLabel })}</p>
      <p>
        {hasPerformancePool
          ? `${comparable.length} comparable posts`
          : `Insufficient comparable posts (${comparable.length}/${POOL})`}
      </p>
      {comparable.length > 0 && (
        <ul>
          {comparable.map(({ id, metric, ageDays }) => (
            <li key={id}>
              <b>{metricValue(metric.value, unit)}</b> at {ageDays.toFixed(1)} days
            </li>
          ))}
        </ul>
      )}
      {excluded.length > 0 && (
        <p className={styles.quiet}>
          {excluded.length} reading(s) excluded by age, availability or source definition.
        </p>
      )}
    </article>
  )
}

function Snapshots({ snapshots }: { snapshots: ProgramSnapshot[] }) {
  return (
    <details className={styles.snapshots} open>
      <summary>Saved readings</summary>
      <ul>
        {snapshots.slice(0, SHOWN).map(snapshot => (
          <li key={snapshot.id}>
            <span>
              {accountName(snapshot)} · {formatDateTime(snapshot.capturedAt)}
            </span>
            <span>{numbersOf(snapshot)}</span>
          </li>
        ))}
      </ul>
      {snapshots.length > SHOWN && (
        <p className={styles.quiet}>
          Showing the latest {SHOWN} of {snapshots.length} saved readings.
        </p>
      )}
    </details>
  )
}

function numbersOf({ status, metrics, unavailableReason }: ProgramSnapshot): string {
  if (status !== 'available') return unavailableReason ? `Unavailable (${unavailableReason})` : 'Unavailable'
  return (
    metrics.map(({ definition, value, unit }) => `${definition}: ${metricValue(value, unit)}`).join(' · ') ||
    'No supported metrics'
  )
}
