import { expect, it } from 'vitest'
import { describeSchedule, parseSchedule, scheduleCron } from './schedule.model.ts'

it.each([
  ['0 8 * * *', 'Every day at 8:00 AM'],
  [' 00  08 * * * ', 'Every day at 8:00 AM'],
  ['30 7 * * 1-5', 'Weekdays at 7:30 AM'],
  ['0 18 * * 6,0', 'Weekends at 6:00 PM'],
  ['0 9 * * 7', 'Sundays at 9:00 AM'],
  ['0 9 * * 0-7', 'Every day at 9:00 AM'],
  ['0 0 * * 2', 'Tuesdays at 12:00 AM'],
  ['5 9 * * 1,3,5', 'Mon, Wed, Fri at 9:05 AM'],
  ['0 9 * * 5-1', 'Custom schedule'],
  ['0 9 1 * *', 'Custom schedule'],
  ['0 24 * * *', 'Custom schedule'],
  ['60 9 * * *', 'Custom schedule'],
  ['0 9 * * 1,,2', 'Custom schedule'],
  ['0 9 * * * *', 'Custom schedule'],
  ['*/5 9 * * *', 'Custom schedule'],
])('%s reads as %s', (cron, words) => expect(describeSchedule(cron)).toBe(words))

it.each([
  [[0, 1, 2, 3, 4, 5, 6], '08:00', '0 8 * * *'],
  [[5, 4, 3, 2, 1, 1], '07:30', '30 7 * * 1-5'],
  [[6, 0], '18:30', '30 18 * * 0,6'],
])('%s at %s is written %s', (days, time, cron) => {
  expect(scheduleCron({ days, time })).toBe(cron)
  expect(parseSchedule(cron)).toEqual({ days: [...new Set(days)].sort(), time })
})
