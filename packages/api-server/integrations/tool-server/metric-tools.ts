// How a company's tool server offers its metrics: one tool lists them in its description, under this name, and reads them.
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { type MetricDefinition, metricDefinition, metricReading } from '@quorvane/operating-contracts'
import { z } from 'zod'

export const METRICS = 'quorvane/metrics'

const offerSchema = z.object({ metrics: z.array(metricDefinition).min(1).max(500) })

export interface MetricTool {
  /**
   * Takes {metricIds, period, comparison, filters, splits, records}; `comparison` is the period to compare with, or
   * null. Amounts are in the currency's smallest unit.
   */
  tool: string
  metrics: MetricDefinition[]
}

export const metricAnswer = z.object({
  generatedAt: z.iso.datetime({ offset: true }),
  readings: z.array(metricReading).max(100),
})

export function metricToolOf(tools: Tool[]): MetricTool | null {
  for (const { name, _meta } of tools) {
    const { data } = offerSchema.safeParse(_meta?.[METRICS])
    if (data) return { tool: name, metrics: data.metrics }
  }
  return null
}
