import type { AutomationConfig } from '@quorvane/operating-contracts'
import type { GivenSource } from '../turns/given/given-source.ts'
import { latestReadings } from './latest-readings.ts'

/** The metrics that the founder attached to an automation, as they stand now. */
export const metricsContext: GivenSource = (store, { automation_id, workspace_id }) => {
  if (!automation_id) return null
  const { config } = store.get<{ config: string }>(
    'SELECT config FROM automations WHERE id = ?',
    automation_id,
  )!
  const ids = (JSON.parse(config) as AutomationConfig).metrics?.metricIds ?? []
  const readings = latestReadings(store, workspace_id).filter(reading => ids.includes(reading.metricId))
  if (!readings.length) return null
  return {
    text: `# Metrics, as they were last read\n${readings.map(reading => JSON.stringify(reading)).join('\n')}`,
    sources: readings.map(({ metricId, metric }) => ({
      kind: 'metric',
      ref: `metric:${metricId}`,
      includedWhy: metric,
      state: 'current',
    })),
  }
}
