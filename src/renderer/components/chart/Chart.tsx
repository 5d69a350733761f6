import { useRef, useState } from 'react'
import styles from './Chart.module.css'
import {
  type ChartData,
  type ChartLayout,
  type ChartSeries,
  type ChartStyle,
  chartLayout,
  HEIGHT,
} from './layout.ts'
import { barPath, formatCount, formatTick } from './scales.ts'
import { useWidth } from './width.ts'

export type { ChartData } from './layout.ts'

const MARKER_LIMIT = 40
const WIDEST_BAR = 24
const NARROWEST_TARGET = 24
const CLEARANCE = 70

interface ChartProps {
  title: string
  data: ChartData
  style: ChartStyle
  /** What the axes say, as "day" and "Bookings". */
  xLabel: string
  yLabel: string
}

/** Series over one axis. Whoever shows it puts a table of the same values below. */
export function Chart({ title, data, style, xLabel, yLabel }: ChartProps) {
  const box = useRef<HTMLDivElement>(null)
  const width = useWidth(box, 600)
  const [active, setActive] = useState<number | null>(null)
  const layout = chartLayout(data, style, width)
  const { area, x, band } = layout
  const target = Math.max(NARROWEST_TARGET, band)
  return (
    <div ref={box} className={styles.chart}>
      {data.series.length > 1 && (
        <ul className={styles.legend}>
          {data.series.map(({ name, token }) => (
            <li key={name}>
              <Key token={token} style={style} /> {name}
            </li>
          ))}
        </ul>
      )}
      {/* biome-ignore lint/a11y/noSvgWithoutTitle: the drawing within it is named */}
      <svg width={width} height={HEIGHT} className={styles.drawing} onPointerLeave={() => setActive(null)}>
        {/* Beside the places that take the focus: what lies within an image isn't read aloud. */}
        {/* biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: a group isn't interactive */}
        <g role="img" aria-label={`${title}. ${yLabel} by ${xLabel}. Table available below.`}>
          <Axes layout={layout} />
          {active !== null && style !== 'bar' && (
            <line x1={x(active)} x2={x(active)} y1={area.top} y2={area.bottom} className={styles.rule} />
          )}
          {style === 'bar' ? (
            <Bars data={data} layout={layout} active={active} />
          ) : (
            data.series.map(series => (
              <Line key={series.name} series={series} layout={layout} filled={style === 'area'} />
            ))
          )}
        </g>
        {data.xs.map((_, index) => (
          // biome-ignore lint/a11y/useSemanticElements: a drawing knows no buttons
          <rect
            key={index}
            role="button"
            tabIndex={0}
            aria-label={nameOf(data, index)}
            x={x(index) - target / 2}
            y={area.top}
            width={target}
            height={area.bottom - area.top}
            className={styles.target}
            onPointerEnter={() => setActive(index)}
            onFocus={() => setActive(index)}
            onBlur={() => setActive(null)}
          />
        ))}
      </svg>
      {active !== null && (
        <div
          className={styles.tooltip}
          style={{ left: Math.min(Math.max(x(active), CLEARANCE), Math.max(CLEARANCE, width - CLEARANCE)) }}
        >
          <b>{data.xLabels[active]}</b>
          {data.series.map(({ name, token, exact }) => (
            <span key={name}>
              <Key token={token} style={style} />
              <strong>{exact[active] ? formatCount(exact[active]) : 'No value'}</strong> {name}
            </span>
          ))}
        </div>
      )}
    </div>
  )
}

const nameOf = ({ xLabels, series }: ChartData, index: number) =>
  `${xLabels[index]}: ${series.map(({ name, exact }) => `${name} ${exact[index] ?? 'No value'}`).join(', ')}`

/** The swatch by which a series is known. */
export const Key = ({ token, style }: { token: string; style: ChartStyle }) => (
  <i className={styles.key} data-line={style === 'line' ? '' : undefined} style={{ background: token }} />
)

function Axes({ layout: { area, ticks, labels, banded, x, y } }: { layout: ChartLayout }) {
  const anchor = (at: number) => {
    if (banded || labels.length === 1) return 'middle'
    return at === 0 ? 'start' : at === labels.length - 1 ? 'end' : 'middle'
  }
  return (
    <>
      {ticks.map(tick => (
        <g key={tick}>
          <line x1={area.left} x2={area.right} y1={y(tick)} y2={y(tick)} className={styles.grid} />
          <text x={area.left - 8} y={y(tick)} textAnchor="end" dominantBaseline="central">
            {formatTick(tick)}
          </text>
        </g>
      ))}
      {labels.map(({ index, label }, at) => (
        <text key={index} x={x(index)} y={HEIGHT - 6} textAnchor={anchor(at)}>
          {label}
        </text>
      ))}
    </>
  )
}

function Bars({ data, layout, active }: { data: ChartData; layout: ChartLayout; active: number | null }) {
  const width = Math.min(WIDEST_BAR, Math.max(2, 0.7 * layout.band))
  return data.xs.map((_, index) => (
    <g key={index} opacity={active === null || active === index ? 1 : 0.55}>
      {layout
        .barsAt(index)
        .map(({ x, base, end, outer, token }, at) =>
          outer ? (
            <path key={at} d={barPath(x - width / 2, width, base, end)} fill={token} />
          ) : (
            <rect
              key={at}
              x={x - width / 2}
              y={Math.min(base, end)}
              width={width}
              height={Math.abs(end - base)}
              fill={token}
            />
          ),
        )}
    </g>
  ))
}

function Line({ series, layout, filled }: { series: ChartSeries; layout: ChartLayout; filled: boolean }) {
  const { token, values } = series
  const { x, y, zero } = layout
  const runs = layout.runsOf(values)
  const at = (index: number) => `${x(index)},${y(values[index]!)}`
  const marks = runs.flat()
  return (
    <g>
      {runs
        .filter(run => run.length > 1)
        .map(run => (
          <g key={run[0]}>
            {filled && (
              <path
                d={`M${x(run[0]!)},${zero}L${run.map(at).join('L')}L${x(run.at(-1)!)},${zero}Z`}
                fill={token}
                opacity={0.1}
              />
            )}
            <polyline points={run.map(at).join(' ')} stroke={token} className={styles.line} />
          </g>
        ))}
      {marks.length <= MARKER_LIMIT &&
        marks.map(index => (
          <circle
            key={index}
            cx={x(index)}
            cy={y(values[index]!)}
            r={4}
            fill={token}
            className={styles.mark}
          />
        ))}
    </g>
  )
}
