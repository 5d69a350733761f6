// Numbers as agents are given them, wherever they read them: amounts as people write them, and each day by the name that
// it has where it was counted.
import {
  dayIn,
  filterLabels,
  type InsightPeriod,
  insightPeriodLabel,
  inWholeUnits,
  type MetricDefinition,
  type MetricPoint,
  type MetricReading,
  type SmallestUnits,
} from '@quorvane/operating-contracts'
import { byClock, localTime } from '../text.ts'
import type { InsightSnapshot } from './records.ts'

export function toldReading(definition: MetricDefinition, reading: MetricReading, timezone: string) {
  const whole = <Value>(value: Value) =>
    typeof value === 'number' ? inWholeUnits(definition, value as SmallestUnits) : value
  const points = (series: MetricPoint[]) =>
    series
      .filter(point => point.value !== null)
      .map(({ start, value, complete, countedAt }) => [
        dayIn(new Date(start), timezone),
        whole(value),
        ...(complete ? [] : ['partial']),
        ...(complete && countedAt ? [`counted ${localTime(countedAt, timezone)}`] : []),
      ])
  const { value, series, comparison, split, records } = reading
  const columns = definition.columns ?? []
  return {
    ...reading,
    value: whole(value),
    asOf: byClock(reading.asOf, timezone),
    series: points(series),
    ...(comparison && {
      comparison: {
        ...comparison,
        period: insightPeriodLabel(comparison.period),
        value: whole(comparison.value),
      },
    }),
    ...(split && {
      split: {
        ...split,
        segments: split.segments.map(segment => ({
          ...segment,
          value: whole(segment.value),
          series: points(segment.series),
        })),
      },
    }),
    ...(records && {
      records: {
        ...records,
        rows: records.rows.map(row =>
          row.map((cell, at) =>
            typeof cell === 'number'
              ? inWholeUnits({ format: columns[at]?.format ?? '', currency: columns[at]?.currency }, cell)
              : cell,
          ),
        ),
      },
    }),
  }
}

export const toldReadings = (
  definitions: MetricDefinition[],
  readings: MetricReading[],
  { timezone }: Pick<InsightPeriod, 'timezone'>,
) =>
  readings.map(reading => {
    const definition = definitions.find(one => one.id === reading.metricId)
    return definition ? toldReading(definition, reading, timezone) : reading
  })

/** A saved measurement, for an agent that reads it as a document. */
export const toldSnapshot = ({ source, query, definitions, result }: InsightSnapshot): string =>
  JSON.stringify({
    source: source.label,
    period: `${insightPeriodLabel(query.period)} (${query.period.timezone})`,
    population: filterLabels(query.filters).join(', ') || 'everyone',
    generatedAt: byClock(result.generatedAt, query.period.timezone),
    definitions,
    readings: toldReadings(definitions, result.readings, query.period),
  })
