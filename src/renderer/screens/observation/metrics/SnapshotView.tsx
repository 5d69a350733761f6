/*
 * Lays out one saved snapshot: a heading with its period and age, a card for each number metric of
 * the chosen group, then a table for each list metric. Definitions and saved readings come from
 * the snapshot, while splits, sorting and list rows come from `live`, and pins from the
 * connection. Choices made on a card go back to `live` or onPin along with the metric's id.
 */
import type { InsightSnapshot, InsightsState } from '@quorvane/api-server'
import { insightPeriodLabel } from '@quorvane/operating-contracts'
import { LinkButton } from '../../../components/Button.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import { comparedWith } from './choices.ts'
import { InsightMetric } from './InsightMetric.tsx'
import { isList, type useLiveMetrics } from './live-metrics.ts'
import { MetricRecords } from './MetricRecords.tsx'
import { shownReading } from './metric.model.ts'
import styles from './metrics.module.css'

interface Props {
  snapshot: InsightSnapshot
  /** There is a newer one. */
  isOutdated: boolean
  connection: NonNullable<InsightsState['connection']>
  group: string
  live: ReturnType<typeof useLiveMetrics>
  /**
   * Shared by all cards: while one pin is being changed, the pin buttons of all of them are
   * disabled.
   */
  pinning: boolean
  /**
   * `pinned` is the state wanted, not the present one: the card of an unpinned metric passes true.
   */
  onPin(metricId: string, pinned: boolean): void
}

export function SnapshotView({ snapshot, isOutdated, connection, group, live, pinning, onPin }: Props) {
  const { id, capturedAt, query, definitions, result } = snapshot
  const inGroup = (metric: { group: string }) => group === 'All' || metric.group === group
  const shown = definitions.filter(inGroup)
  // Compares the snapshot with the connection's catalog: if the catalog has A, B and C in this
  // group and the snapshot holds A and B, the note below appears. The test for `shown` is needed
  // because `every` is true for an empty list, which would hide the note for a group with nothing
  // in it.
  const isComplete =
    shown.length > 0 &&
    connection.catalog.metrics.filter(inGroup).every(one => definitions.some(({ id }) => id === one.id))
  return (
    <>
      <header className={styles.head}>
        <div>
          <h2>
            {insightPeriodLabel(query.period)} · {query.period.timezone}
          </h2>
          <p className={styles.dim}>{comparedWith(snapshot)}</p>
          <p className={styles.dim}>
            Saved {formatDateTime(capturedAt)} · Source updated {formatDateTime(result.generatedAt)}
          </p>
        </div>
        <div className={styles.ways}>
          {isOutdated && <LinkButton to="/insights">Show the latest</LinkButton>}
          <LinkButton to={`/initiatives/new?measurement=${id}&intent=investigate`}>
            Investigate these measurements
          </LinkButton>
        </div>
      </header>
      <div className={styles.grid}>
        {shown
          .filter(one => !isList(one))
          .map(definition => {
            // A metric may have no live entry; the defaults then leave its card idle and without
            // an error.
            const { loading = false, reading, error = null } = live.state[definition.id] ?? {}
            const dimension = live.splits[definition.id] ?? null
            // May be undefined, when the snapshot has a definition but no reading for it.
            // shownReading gets this one, the live one and the dimension, and settles what the
            // card shows.
            const saved = result.readings.find(one => one.metricId === definition.id)
            const pinned = connection.pinnedMetricIds.includes(definition.id)
            return (
              <InsightMetric
                key={definition.id}
                definition={definition}
                reading={shownReading(saved, reading, dimension)}
                period={query.period}
                snapshotId={id}
                watchHref={`/observe/new?metricId=${encodeURIComponent(definition.id)}`}
                pin={{ pinned, pinning, onPin: () => onPin(definition.id, !pinned) }}
                split={{
                  value: dimension,
                  loading,
                  error,
                  // Null ends the split, and the card's select returns to "No split" once
                  // `live.splits` follows.
                  onChange: next => live.setSplit(definition.id, next),
                }}
              />
            )
          })}
        {shown.filter(isList).map(definition => (
          <MetricRecords
            key={definition.id}
            definition={definition}
            live={live.state[definition.id]}
            sort={live.sorts[definition.id]}
            onSort={column => void live.sort(definition.id, column)}
            onMore={() => live.nextPage(definition.id)}
          />
        ))}
      </div>
      {!isComplete && (
        <p className={styles.dim}>
          This snapshot doesn’t include every metric in this view. Choose a group and refresh to capture up to
          32 metrics, including your CIC pins.
        </p>
      )}
    </>
  )
}
