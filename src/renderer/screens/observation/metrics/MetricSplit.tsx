/*
 * Shows how a metric divides along one dimension, either as a line chart with a table of the same
 * days or as a list of bars. The split alone decides which, through drawsLines, and metric.model
 * prepares the numbers for both.
 */
import type { MetricDefinition } from '@quorvane/api-server'
import { Chart } from '../../../components/chart/Chart.tsx'
import { formatInsight } from '../../../data/insights.model.ts'
import { drawsLines, type Split, splitBars, splitChartData } from './metric.model.ts'
import styles from './metrics.module.css'

interface Props {
  definition: MetricDefinition
  split: Split
  timezone: string
}

/** A metric by one of its dimensions. */
export const MetricSplit = (props: Props) =>
  drawsLines(props.split) ? <Lines {...props} /> : <Bars {...props} />

function Lines({ definition, split, timezone }: Props) {
  // `xs`, `xLabels` and the `exact` list of each series run in parallel: one index means the same
  // day in all of them. A day without a value in a series shows a dash.
  const data = splitChartData(definition, split, timezone)
  return (
    <div>
      <Chart title={definition.label} data={data} style="line" xLabel="day" yLabel={definition.label} />
      <details className={styles.evidence}>
        <summary>View table</summary>
        <table className={styles.days}>
          <thead>
            <tr>
              <th scope="col">Date ({timezone})</th>
              {data.series.map(({ name }) => (
                <th key={name} scope="col">
                  {name}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {data.xLabels.map((day, at) => (
              <tr key={data.xs[at]}>
                <td>{day}</td>
                {data.series.map(({ name, exact }) => (
                  <td key={name}>{exact[at] ?? '—'}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </details>
    </div>
  )
}

function Bars({ definition, split }: Props) {
  const bars = splitBars(split)
  // One scale for all bars, by size without sign. For -40, 10 and null it is 40, and the meters
  // stand at 40, 10 and 0. The floor of 1 keeps the scale above zero when there is nothing to
  // measure, and it leaves values of 0.2 and 0.5 at a fifth and a half of the bar.
  const largest = Math.max(1, ...bars.map(({ value }) => Math.abs(value ?? 0)))
  return (
    <ul className={styles.bars}>
      {bars.map(({ key, label, value, share }) => (
        <li key={key}>
          <span title={label}>{label}</span>
          <b>{formatInsight(definition, value)}</b>
          <i>{share !== null && `${Math.round(share * 100)}%`}</i>
          <meter aria-hidden="true" max={largest} value={Math.abs(value ?? 0)} />
        </li>
      ))}
    </ul>
  )
}
