/*
 * Draws a metric whose reading is a list of records as a table, with headings that can sort and a
 * button for further rows. Rows and order are held by the parent: clicks are only reported, and
 * the table changes when new props arrive. Rows already read stay in view during a further load,
 * with the table marked busy, and the loading indicator appears only while there are none.
 */
import type { MetricDefinition } from '@quorvane/api-server'
import { Button } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { grouped } from '../../../lib/counted.ts'
import type { LiveMetric, Sort } from './live-metrics.ts'
import { recordCell } from './metric.model.ts'
import styles from './metrics.module.css'

interface Props {
  definition: MetricDefinition
  /**
   * While undefined, the card shows its heading alone: no indicator, no table and no "No records."
   */
  live: LiveMetric | undefined
  sort: Sort | undefined
  /**
   * Gets the column's key only; the direction is left to the parent.
   */
  onSort(column: string): void
  onMore(): void
}

/** A metric that is a list; its rows are read as they are looked at. */
export function MetricRecords({ definition, live, sort, onSort, onMore }: Props) {
  const { label, columns = [] } = definition
  const { loading = false, reading, error } = live ?? {}
  // Undefined until a reading brings records, which differs from an empty `rows`: then the
  // headings stay and "No records." follows. The More button depends on nextCursor alone.
  const records = reading?.records
  // Cells are matched to columns by position, so both must keep the same order. A row shorter than
  // the columns gives null for the rest.
  return (
    <article aria-label={label} className={`${styles.card} ${styles.wide}`}>
      <header>
        <h3>{label}</h3>
        {typeof reading?.value === 'number' && <b>{grouped(reading.value)}</b>}
      </header>
      {error && (
        <p role="alert" className={styles.crit}>
          {error}
        </p>
      )}
      {reading?.note && <p className={styles.note}>{reading.note}</p>}
      {!records && loading && <LoadingIndicator compact label={`Loading ${label}…`} />}
      {records && (
        <div className={styles.scroll}>
          <table aria-busy={loading} className={styles.records}>
            <thead>
              <tr>
                {columns.map(({ key, label, type, sortable }) => {
                  // Null for a column that isn't the sorted one, which leaves its heading without
                  // an arrow and without aria-sort. A column labelled "Age" sorted ascending reads
                  // "Age ↑".
                  const direction = sort?.column === key ? sort.direction : null
                  const words = direction ? `${label} ${direction === 'asc' ? '↑' : '↓'}` : label
                  return (
                    <th
                      key={key}
                      scope="col"
                      data-number={type === 'number' ? '' : undefined}
                      aria-sort={direction ? (direction === 'asc' ? 'ascending' : 'descending') : undefined}
                    >
                      {sortable ? (
                        <button type="button" onClick={() => onSort(key)}>
                          {words}
                        </button>
                      ) : (
                        words
                      )}
                    </th>
                  )
                })}
              </tr>
            </thead>
            <tbody>
              {records.rows.map((row, at) => (
                <tr key={at}>
                  {columns.map((column, cell) => (
                    <td key={column.key} data-number={column.type === 'number' ? '' : undefined}>
                      {recordCell(column, row[cell] ?? null)}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
      {records?.rows.length === 0 && <p className={styles.dim}>No records.</p>}
      {records?.nextCursor && (
        <Button size="small" disabled={loading} onClick={onMore}>
          More
        </Button>
      )}
    </article>
  )
}
