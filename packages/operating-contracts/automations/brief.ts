// When the brief comes: a morning and an evening slot that share their minutes, or one time a week.
import { BRIEF_WEEKDAYS, type BriefSchedule, type BriefWeekday } from './config.ts'

export type BriefSlot = 'morning' | 'evening'

const NOON = '12:00'
const DEFAULT_HOUR = { morning: '07', evening: '18' }

export function splitTimes(times: readonly string[]) {
  const sorted = [...times].sort()
  return { morning: sorted.find(time => time < NOON), evening: sorted.find(time => time >= NOON) }
}

/** Every time takes the minutes of the slot that was changed. */
export function joinTimes(
  morning: string | undefined,
  evening: string | undefined,
  changed: BriefSlot,
): string[] {
  const minutes = (changed === 'morning' ? morning : evening)?.slice(2)
  return [morning, evening]
    .filter(time => time !== undefined)
    .map(time => (minutes ? time.slice(0, 2) + minutes : time))
    .sort()
}

export const turnOn = (times: readonly string[], slot: BriefSlot): string[] =>
  [...times, `${DEFAULT_HOUR[slot]}:${times[0]?.slice(3) ?? '00'}`].sort()

export function briefCron(times: readonly string[]): string {
  const sorted = [...times].sort()
  const hours = sorted.map(time => Number(time.slice(0, 2))).join(',')
  return `${Number(sorted[0]?.slice(3))} ${hours} * * *`
}

export const weeklyBriefCron = (day: BriefWeekday, time: string) =>
  `${Number(time.slice(3))} ${Number(time.slice(0, 2))} * * ${BRIEF_WEEKDAYS.indexOf(day)}`

export const cronOfBrief = (brief: BriefSchedule) =>
  brief.cadence === 'weekly' ? weeklyBriefCron(brief.day, brief.time) : briefCron(brief.times)
