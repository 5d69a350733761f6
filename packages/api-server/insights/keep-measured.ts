import type { Services } from '../context.ts'
import { workspacesWith } from '../integrations/connection.ts'
import { lookOften } from '../look-often.ts'
import { readTogether } from '../read-together.ts'
import { Refusal } from '../refusal.ts'
import { isSilent, readDailyNumbers } from './daily-numbers.ts'
import { catchUpInsightsOnce } from './measure.ts'

/** What is due of everyone's metrics. */
export const measureAll = readTogether(async (services, isStopped) => {
  for (const id of workspacesWith(services.store, 'company-mcp')) {
    if (isStopped()) return
    await measureUnasked(services, id, isStopped)
  }
})

/** By the clock: home shows these numbers, and nobody may have opened Metrics. */
export const keepMeasured = (services: Services) =>
  lookOften({ everySeconds: 900, name: 'metrics' }, isStopped => measureAll(services, isStopped))

/** Metrics says why it failed. */
export async function measureUnasked(services: Services, workspaceId: string, isStopped = () => false) {
  for (const measure of [readDailyNumbers, catchUpInsightsOnce]) {
    await measure(services, workspaceId, isStopped).catch(cause => {
      if (!(cause instanceof Refusal) && !isStopped()) console.error('[metrics]', cause)
    })
    // Who answers errors only is asked no second time.
    if (isSilent(services.store, workspaceId)) return
  }
}
