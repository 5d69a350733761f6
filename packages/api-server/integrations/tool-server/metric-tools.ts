// How a company's tool server offers its metrics: one tool lists them in its description, under this name, and reads
// them. What is right of an offer or an answer is used; what isn't is named for whoever develops the server.
import type { Tool } from '@modelcontextprotocol/sdk/types.js'
import { type MetricDefinition, metricDefinition, metricReading } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { ToolServerCheck } from '../records.ts'

export const METRICS = 'quorvane/metrics'
const MOST_METRICS = 500

export interface MetricTool {
  /**
   * Takes {metricIds, period, comparison, filters, splits, records}; `comparison` is the period to compare with, or
   * null. Amounts are in the currency's smallest unit.
   */
  tool: string
  metrics: MetricDefinition[]
}
type Faults = ToolServerCheck['faults']

const { group, description, version, goodDirection, aggregation } = metricDefinition.shape
/** A metric needs no more than its id, label and format. */
const offeredMetric = metricDefinition.extend({
  group: group.default('Company'),
  description: description.default(''),
  version: version.default('1'),
  goodDirection: goodDirection.default('neutral'),
  aggregation: aggregation.default('total'),
})

export function metricToolOf(tools: Tool[]): { metrics: MetricTool | null; faults: Faults } {
  const faults: Faults = []
  let found: MetricTool | null = null
  for (const { name: tool, _meta } of tools) {
    const offer = _meta?.[METRICS]
    if (offer === undefined) continue
    const told = (fault: string, metric?: string) =>
      void faults.push({
        tool: tool.slice(0, 64),
        fault: fault.slice(0, 300),
        ...(metric && { metric: metric.slice(0, 100) }),
      })
    const listed = (offer as { metrics?: unknown } | null)?.metrics
    if (found) told('Another tool offers metrics already.')
    else if (!Array.isArray(listed) || !listed.length) told('metrics: must be a list of at least one metric')
    else {
      if (listed.length > MOST_METRICS) told(`metrics: only the first ${MOST_METRICS} are used`)
      const metrics = listed.slice(0, MOST_METRICS).flatMap((one, at) => {
        const id = (one as { id?: unknown } | null)?.id
        const name = typeof id === 'string' && id ? id : `metrics.${at}`
        return valuesIn(offeredMetric, [one], name, fault => told(fault, name))
      })
      const ids = metrics.map(({ id }) => id)
      for (const [at, { id, format, currency }] of metrics.entries()) {
        if (ids.indexOf(id) < at) told(`${id}: stands in the list twice`, id)
        // Such amounts are shown as plain numbers.
        if (format === 'currency' && !currency) told(`${id}.currency: must be a code such as EUR`, id)
      }
      const distinct = metrics.filter(({ id }, at) => ids.indexOf(id) === at)
      if (distinct.length) found = { tool, metrics: distinct }
    }
  }
  return { metrics: found, faults }
}

export interface ReadingFault {
  fault: string
  /** The metric; none for the answer as a whole. */
  of: string | null
}

/** What an answer says of the metrics that were asked for; null when nothing in it can be read. */
export function readingsIn(answer: unknown, asked: string[], told: (fault: ReadingFault) => void) {
  const { generatedAt, readings } = (answer ?? {}) as { generatedAt?: unknown; readings?: unknown }
  if (!Array.isArray(readings)) {
    told({ of: null, fault: 'readings: must be a list' })
    return null
  }
  const isTime = typeof generatedAt === 'string' && !Number.isNaN(Date.parse(generatedAt))
  if (!isTime) told({ of: null, fault: 'generatedAt: must be a time such as 2026-03-08T08:00:00Z' })
  return {
    generatedAt: isTime ? new Date(generatedAt).toISOString() : null,
    // Other words of an answer are never repeated: a server can put the token that we sent into it.
    readings: asked.flatMap(metricId => {
      const own = readings.filter(one => (one as { metricId?: unknown } | null)?.metricId === metricId)
      const valid = valuesIn(metricReading, own.slice(0, 1), metricId, fault => told({ of: metricId, fault }))
      if (!own.length) told({ of: metricId, fault: `${metricId}: is missing in the answer` })
      return valid
    }),
  }
}

function valuesIn<Schema extends z.ZodType>(
  schema: Schema,
  given: unknown[],
  name: string,
  told: (fault: string) => void,
): z.output<Schema>[] {
  return given.flatMap(one => {
    const { data, error } = schema.safeParse(withoutNulls(one))
    if (!error) return [data]
    for (const { path, message } of error.issues) told(`${[name, ...path].join('.')}: ${message}`)
    return []
  })
}

/** Where null says something; elsewhere many servers write it for what they leave out. */
const NULLABLE = ['value', 'nextCursor']

const withoutNulls = (given: unknown): unknown => {
  if (Array.isArray(given)) return given.map(withoutNulls)
  if (typeof given !== 'object' || given === null) return given
  return Object.fromEntries(
    Object.entries(given)
      .filter(([key, value]) => value !== null || NULLABLE.includes(key))
      .map(([key, value]) => [key, withoutNulls(value)]),
  )
}
