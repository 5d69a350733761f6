import { addDays, type DateRange, dayIn, periodOf } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { CheckField } from '../../../components/fields/choices.tsx'
import { DateRangePicker } from '../../../components/fields/DateRangePicker.tsx'
import { findingLabel, observationTime } from '../../../data/observations.model.ts'
import { deviceZone } from '../../../lib/dates.ts'
import { Verdict } from '../Verdict.tsx'
import { checkKindLabel } from './Finding.tsx'
import styles from './room.module.css'
import type { ObservationRoomState } from './use-room.ts'

/** The week before today on this machine. */
function lastWeek(): DateRange {
  const today = dayIn(new Date(), deviceZone())
  return { from: addDays(today, -7), to: addDays(today, -1) }
}

/** What was found before, and what other dates would say. */
export function CheckHistory({ room }: { room: ObservationRoomState }) {
  const [dates, setDates] = useState(lastWeek)
  const [filtered, setFiltered] = useState(false)
  const { record, history, hasMore, loadingMore, loadMore, act, canCheck, working, checking, sending } = room
  const period = periodOf(dates, record.config.timezone)
  const listed = filtered
    ? history.filter(({ checkedAt }) => checkedAt >= period.start && checkedAt < period.end)
    : history
  return (
    <>
      <section aria-label="Check history" className={styles.section}>
        <h2>Check history</h2>
        {listed.length === 0 && (
          <p className={styles.dim}>
            {filtered ? 'No loaded checks in these dates.' : 'No saved checks yet.'}
          </p>
        )}
        <ul className={styles.checks}>
          {listed.map(check => (
            <li key={check.runId}>
              <p className={styles.facts}>
                <Link to={`/observe/${record.id}?check=${check.runId}`} className={styles.link}>
                  {observationTime(check.checkedAt)}
                </Link>
                <span>{checkKindLabel(check.kind)}</span>
                <Verdict overall={check.overall} />
              </p>
              {(check.headline || check.nextAction) && (
                <p className={styles.line}>{check.headline || check.nextAction}</p>
              )}
              <details>
                <summary>Interpretation</summary>
                <p className={styles.words}>{check.summary}</p>
                {check.findings.map(({ measureId, state, explanation }) => (
                  <p key={measureId}>
                    {check.definition.observation.measures.find(one => one.id === measureId)?.label ??
                      'Measure'}{' '}
                    · {findingLabel(state)} · {explanation}
                  </p>
                ))}
              </details>
            </li>
          ))}
        </ul>
        {hasMore && (
          <Button busy={loadingMore} busyLabel="Loading earlier checks…" onClick={() => act(loadMore)}>
            Load earlier checks
          </Button>
        )}
      </section>
      <section aria-label="Date exploration" className={styles.section}>
        <details>
          <summary>
            <h2>Explore dates</h2>
          </summary>
          <div className={styles.explore}>
            <DateRangePicker label="Evidence dates" value={dates} onChange={setDates} />
            <Button
              disabled={!canCheck || working || checking || sending}
              onClick={() => act(() => room.check({ period }))}
            >
              Inspect range
            </Button>
            <CheckField
              label="Filter saved checks to these dates"
              checked={filtered}
              onChange={setFiltered}
            />
          </div>
          <p className={styles.dim}>
            Inspect range saves a separate exploratory reading. Regular windows, baselines, and the next check
            stay as they are.
          </p>
        </details>
      </section>
    </>
  )
}
