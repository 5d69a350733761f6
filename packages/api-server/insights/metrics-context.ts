import { timezoneOf } from '../account/clock.ts'
import { automationOf, configOf } from '../automations/automation.ts'
import { byClock } from '../text.ts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { latestReadings } from './latest-readings.ts'

/** The metrics that the founder attached to an automation, as they stand now. */
export const metricsContext: GivenSource = (store, conversation) => {
  const automation = automationOf(store, conversation)
  const ids = (automation && configOf(automation).metrics?.metricIds) ?? []
  const readings = latestReadings(store, conversation.workspace_id).filter(reading =>
    ids.includes(reading.metricId),
  )
  if (!readings.length) return null
  const timezone = timezoneOf(store, conversation.workspace_id)
  return {
    text: `# Metrics, as they were last read\n${byClock(readings, timezone)
      .map(reading => JSON.stringify(reading))
      .join('\n')}`,
    sources: readings.map(({ metricId, metric }) => ({
      kind: 'metric',
      ref: `metric:${metricId}`,
      includedWhy: metric,
      state: 'current',
    })),
  }
}
