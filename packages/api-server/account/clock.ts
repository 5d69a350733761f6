// What time it is for the founder: days and schedules of a company follow the clock of its account.
import { dayIn } from '@quorvane/operating-contracts'
import { Cron } from 'croner'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'

export const timezoneOf = (store: Store, workspaceId: string) =>
  store.get<{ timezone: string | null }>(
    'SELECT a.timezone FROM accounts a JOIN workspaces w ON w.owner_id = a.id WHERE w.id = ?',
    workspaceId,
  )?.timezone ?? 'UTC'

/** The founder's day. */
export const todayOf = (store: Store, workspaceId: string) =>
  dayIn(store.now(), timezoneOf(store, workspaceId))

const NEVER = 'This schedule never comes. Choose another one.'

/** The next time after an instant; refuses what no clock can follow. */
export function nextTime(cronExpression: string, timezone: string, after: Date): string {
  if (cronExpression.split(/\s+/).length !== 5) throw new Refusal('BAD_REQUEST', NEVER)
  let next: Date | null
  try {
    next = new Cron(cronExpression, { timezone, paused: true }).nextRun(after)
  } catch {
    throw new Refusal('BAD_REQUEST', NEVER)
  }
  if (!next) throw new Refusal('BAD_REQUEST', NEVER)
  return next.toISOString()
}
