// Charts of the scenario's own numbers, drawn at the size that they are given: few lines, labels where the eye is, and
// the one series that matters in the accent.
import './charts.css'

export interface Series {
  label: string
  values: number[]
  /** The one that the screen is about. */
  matters?: boolean
}

const LEFT = 4
const TOP = 12
const BOTTOM = 24
const LABELS = 96

export function LineChart(props: {
  series: Series[]
  /** One for each value; empty texts stay unlabelled. */
  ticks: string[]
  format(value: number): string
  width: number
  height: number
  label: string
}) {
  const { series, ticks, format, width, height, label } = props
  const highest = Math.max(...series.flatMap(({ values }) => values))
  const step = niceStep(highest / 3)
  const top = Math.ceil(highest / step) * step
  const x = (index: number) => LEFT + (index / (ticks.length - 1)) * (width - LEFT - LABELS)
  const y = (value: number) => TOP + (1 - value / top) * (height - TOP - BOTTOM)
  const lines = Array.from({ length: Math.round(top / step) + 1 }, (_, index) => index * step)
  return (
    <svg className="chart" viewBox={`0 0 ${width} ${height}`} width="100%" role="img" aria-label={label}>
      {lines.map(value => (
        <g key={value}>
          <line className={value ? 'grid' : 'base'} x1={LEFT} x2={width - LABELS} y1={y(value)} y2={y(value)} />
          {value > 0 && (
            <text className="scale" x={LEFT} y={y(value) - 5}>
              {format(value)}
            </text>
          )}
        </g>
      ))}
      {ticks.map((tick, index) => (
        <text key={index} className="tick" x={x(index)} y={height - 6} textAnchor={index ? 'middle' : 'start'}>
          {tick}
        </text>
      ))}
      {series.map(({ label: name, values, matters }) => {
        const last = values.length - 1
        return (
          <g key={name} className={matters ? 'series matters' : 'series'}>
            <polyline points={values.map((value, index) => `${x(index)},${y(value)}`).join(' ')} />
            {matters && <circle cx={x(last)} cy={y(values[last]!)} r={3.5} />}
            <text x={x(last) + 10} y={y(values[last]!) + 4}>
              {name}
            </text>
          </g>
        )
      })}
    </svg>
  )
}

/** A share of the largest, beside its label and value in a table. */
export const Bar = ({ value, of }: { value: number; of: number }) => (
  <span className="bar" aria-hidden>
    <span style={{ width: `${(value / of) * 100}%` }} />
  </span>
)

function niceStep(rough: number): number {
  const size = 10 ** Math.floor(Math.log10(rough))
  return [1, 2, 5, 10].map(factor => factor * size).find(step => step >= rough)!
}
