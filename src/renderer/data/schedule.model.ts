// The crons that the founder can choose in words. Any other is a custom schedule, kept as it is until replaced.
import { clockTime, formatClock } from '../lib/clock.ts'

export const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
const FULL_NAMES = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
export const EVERY_DAY = [0, 1, 2, 3, 4, 5, 6]
export const WORK_DAYS = [1, 2, 3, 4, 5]

export interface Schedule {
  days: number[]
  time: string
}

export const sameDays = (some: readonly number[], others: readonly number[]) => some.join() === others.join()

const inOrder = (days: Iterable<number>) => [...new Set(days)].sort((a, b) => a - b)

function numberUpTo(text: string | undefined, most: number): number | null {
  return text !== undefined && /^\d{1,2}$/.test(text) && Number(text) <= most ? Number(text) : null
}

export function parseDays(field: string): number[] | null {
  if (field === '*') return EVERY_DAY
  const days: number[] = []
  for (const part of field.split(',')) {
    const [first, last = first] = part.split('-')
    const from = numberUpTo(first, 7)
    const to = numberUpTo(last, 7)
    if (from === null || to === null || to < from) return null
    for (let day = from; day <= to; day++) days.push(day % 7)
  }
  return inOrder(days)
}

export function parseSchedule(cron: string): Schedule | null {
  const fields = cron.trim().split(/\s+/)
  const [minutes, hours, dayOfMonth, month, weekdays = ''] = fields
  const minute = numberUpTo(minutes, 59)
  const hour = numberUpTo(hours, 23)
  if (fields.length !== 5 || minute === null || hour === null || dayOfMonth !== '*' || month !== '*')
    return null
  const days = parseDays(weekdays)
  return days && { days, time: clockTime(hour, minute) }
}

export function scheduleCron({ days, time }: Schedule): string {
  const chosen = inOrder(days)
  const weekdays = chosen.length === 7 ? '*' : sameDays(chosen, WORK_DAYS) ? '1-5' : chosen.join(',')
  return `${Number(time.slice(3))} ${Number(time.slice(0, 2))} * * ${weekdays}`
}

export function describeDays(days: readonly number[]): string {
  if (days.length === 7) return 'Every day'
  if (sameDays(days, WORK_DAYS)) return 'Weekdays'
  if (sameDays(days, [0, 6])) return 'Weekends'
  return days.length === 1 ? `${FULL_NAMES[days[0]!]}s` : days.map(day => WEEKDAYS[day]).join(', ')
}

export function describeSchedule(cron: string): string {
  const schedule = parseSchedule(cron)
  return schedule ? `${describeDays(schedule.days)} at ${formatClock(schedule.time)}` : 'Custom schedule'
}
