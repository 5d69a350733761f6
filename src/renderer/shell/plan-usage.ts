import type { PlanUsage } from '@quorvane/api-server'
import { formatTime } from '../lib/dates.ts'
import type { Tone } from '../lib/tone.ts'

/** Agents stop continuing on their own at 90 % of a window. */
export const toneFor = (usedPercent: number): Tone =>
  usedPercent >= 90 ? 'crit' : usedPercent >= 75 ? 'amb' : 'mut'

export function ringFor({ claude, codex }: PlanUsage): { percent: number | null; tone: Tone } {
  const used = [...(claude?.windows ?? []), ...(codex?.windows ?? [])].map(window => window.usedPercent)
  if (used.length === 0) return { percent: null, tone: 'mut' }
  const percent = Math.max(...used)
  return { percent, tone: toneFor(percent) }
}

const WINDOW_NAMES = new Map([
  ['weekly', 'Weekly'],
  ['current', 'Current window'],
])
export const windowName = (label: string) => WINDOW_NAMES.get(label) ?? label

const WEEKDAY = new Intl.DateTimeFormat('en-US', { weekday: 'short' })

export function resets(resetsAt: string | null): string {
  const time = resetsAt === null ? Number.NaN : Date.parse(resetsAt)
  return Number.isNaN(time) ? 'Reset time unknown' : `Resets ${WEEKDAY.format(time)} ${formatTime(time)}`
}
