/*
 * Draws daily spend as SVG bars scaled to the dearest day. The hovered index is the only state: it
 * dims the other bars and replaces the date range in the caption with that day's figure.
 */
import { money, shortDay } from '@quorvane/operating-contracts'
import { useState } from 'react'
import styles from './ads.module.css'

const WIDTH = 300
const BASE = 63
const TALLEST = 56

interface DailySpendProps {
  label: string
  currency: string
  days: { date: string; spendCents: number }[]
}

/** One currency's spend, day by day. */
export function DailySpend({ label, currency, days }: DailySpendProps) {
  const [hovered, setHovered] = useState<number | null>(null)
  const [first, last] = [days[0], days.at(-1)]
  if (!first || !last) return null
  // At least 1, so that a period without spend doesn't divide by zero.
  const most = Math.max(1, ...days.map(({ spendCents }) => spendCents))
  // Each day gets an equal slot. With 28 days a slot is about 10.7 wide and its bar 8; narrower
  // slots leave a gap of 2 until the bar reaches its minimum of 1.
  const slot = WIDTH / days.length
  const width = Math.max(1, Math.min(8, slot - 2))
  const day = hovered === null ? undefined : days[hovered]
  const told = (one: typeof first, between: string) =>
    `${shortDay(one.date)}${between}${money(one.spendCents, currency)}`
  return (
    <figure className={styles.daily}>
      <figcaption>
        <span>{label}</span>
        <span>{day ? told(day, ' · ') : `${shortDay(first.date)} – ${shortDay(last.date)}`}</span>
      </figcaption>
      <svg
        viewBox={`0 0 ${WIDTH} 64`}
        role="img"
        aria-label={`${label}, ${shortDay(first.date)} to ${shortDay(last.date)}. Each ad’s spend is in the table.`}
        onPointerLeave={() => setHovered(null)}
      >
        {days.map((one, at) => {
          // Zero stays zero, but the smallest spend is still visible: with a peak of 1400, 50
          // cents gives 2 units, and 10 cents would give 0.4 and is raised to 1.
          const height = one.spendCents && Math.max(1, (one.spendCents / most) * TALLEST)
          return (
            <g key={one.date} opacity={hovered === null || hovered === at ? 1 : 0.45}>
              <title>{told(one, ': ')}</title>
              <rect
                x={at * slot + (slot - width) / 2}
                y={BASE - height}
                width={width}
                height={height}
                rx={Math.min(2, width / 2)}
                className={styles.bar}
              />
              <rect
                x={at * slot}
                width={slot}
                height={64}
                fill="transparent"
                onPointerEnter={() => setHovered(at)}
              />
            </g>
          )
        })}
        <line x2={WIDTH} y1={BASE + 0.5} y2={BASE + 0.5} className={styles.base} />
      </svg>
    </figure>
  )
}
