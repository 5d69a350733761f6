import {
  comparisonDates,
  type InsightPeriod,
  insightPeriodDates,
  periodOf,
} from '@quorvane/operating-contracts'
import type { InsightQuery } from './records.ts'

/** For a list: its order, and where the next rows begin. */
export type RowOptions = Record<
  string,
  { sort?: { column: string; direction: 'asc' | 'desc' } | undefined; cursor?: string | undefined }
>
export type MetricQuestion = InsightQuery & { records?: RowOptions }

export function comparedPeriod(period: InsightPeriod, { mode, period: custom }: InsightQuery['comparison']) {
  const dates = comparisonDates(insightPeriodDates(period), mode, custom && insightPeriodDates(custom))
  return dates && periodOf(dates, custom?.timezone ?? period.timezone)
}
