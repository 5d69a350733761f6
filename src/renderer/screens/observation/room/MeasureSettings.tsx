import type { Measure } from '@quorvane/api-server'
import { criterionText } from '../../../data/observations.model.ts'
import type { MeasureView } from './measure-view.ts'
import styles from './room.module.css'
import { type ObservationRoomState, windowLabel } from './use-room.ts'

const BASELINES = { none: 'none', previous_period: 'previous period', saved: 'saved measurement' }

const population = ({ filters }: Measure) =>
  Object.entries(filters)
    .map(([name, value]) => `${name} = ${value}`)
    .join(', ')

/** Under which settings the last reading came about, and what holds from now on. */
export function MeasureSettings({
  measure,
  view: { check, recorded, finding, applied, cadence, reading },
  room: { historical, record },
}: {
  measure: Measure
  view: MeasureView
  room: ObservationRoomState
}) {
  const { revision, measures } = record.config.observation
  const now = measures.find(one => one.id === measure.id) ?? measure
  const hasChanged = check !== null && check.revision !== revision
  const reason = applied?.reason || finding?.cadenceReason
  const was = (words: string) => (check ? `Recorded ${words.toLowerCase()}` : words)
  return (
    <div className={styles.settings}>
      {finding && <p>Evidence notes: {finding.explanation}</p>}
      <p>
        {was('Target')}: {criterionText(recorded, reading?.definition)}
      </p>
      {measure.purpose && <p>{measure.purpose}</p>}
      {recorded.maturityNote && <p className={styles.amb}>Maturity: {recorded.maturityNote}</p>}
      <p>Baseline: {BASELINES[recorded.baseline.kind]}</p>
      {population(recorded) && (
        <p>
          {was('Population')}: {population(recorded)}
        </p>
      )}
      {check && (
        <p>
          Recorded window: {recorded.window.kind === 'rolling' ? windowLabel(recorded) : 'Since start'}
          {hasChanged && ' · Settings have changed since this reading.'}
        </p>
      )}
      {hasChanged && !historical && (
        <div className={styles.current}>
          <h4>Current settings (for future checks)</h4>
          <p>Target: {criterionText(now, reading?.definition)}</p>
          <p>Population: {population(now) || 'All records'}</p>
          <p>
            Window: {now.window.kind === 'rolling' ? windowLabel(now, 'days') : 'Since start'} · Metric:{' '}
            {now.metricId ? (reading?.definition?.label ?? now.metricId) : 'Not configured'}
          </p>
        </div>
      )}
      {reason && (
        <p>
          {cadence.mode === 'manual' ? 'Cadence suggestion (not applied)' : 'Cadence decision'}: {reason}
        </p>
      )}
    </div>
  )
}
