import {
  insightPeriodDates,
  insightQuery,
  METRIC_FORMATS,
  metricId,
  periodOf,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { latestReadings } from './latest-readings.ts'
import { metricSource, readMetrics } from './metric-source.ts'
import { toldReadings } from './told-readings.ts'

const { period, comparison } = insightQuery.shape

export const readMetricsTool = agentTool({
  name: 'read_metrics',
  description: `Read the company’s metrics. Without metricIds it lists them with their latest readings; with them it reads a period, day by day and compared with another. Formats: ${METRIC_FORMATS.join(', ')}.`,
  readOnly: true,
  input: z.object({
    metricIds: z.array(metricId).min(1).max(32).optional(),
    period: period.optional(),
    comparison,
  }),
  async run({ services, conversation }, { metricIds, period: asked, comparison }) {
    const workspaceId = conversation.workspace_id
    if (metricIds && asked) {
      // Agents end a day at 23:59:59, the very moment by which they put its number on record.
      const period = periodOf(insightPeriodDates(asked), asked.timezone)
      const query = { metricIds, period, comparison, filters: {}, granularity: 'day' as const }
      const { definitions, result } = (await readMetrics(services, workspaceId, query)).captured
      return { definitions, readings: toldReadings(definitions, result.readings, period) }
    }
    const source = metricSource(services.store, workspaceId)
    return { metrics: source?.metrics ?? [], latest: latestReadings(services.store, workspaceId) }
  },
})
