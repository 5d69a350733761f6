import type { InsightPeriod, LatestReading, MetricDefinition, MetricReading } from '@quorvane/api-server'
import {
  insightDayCount,
  insightPeriodDates,
  inWholeUnits,
  type SmallestUnits,
  type WholeUnits,
  writeMoney,
} from '@quorvane/operating-contracts'

type Written = Pick<MetricDefinition, 'format'> & { currency?: string | null; unit?: string | null }

const COUNT = new Intl.NumberFormat('en-US', { maximumFractionDigits: 0 })
const NUMBER = new Intl.NumberFormat('en-US', { maximumFractionDigits: 1 })
const RECORDED = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 })

/** A value as a metrics source gives it. */
export function formatInsight(
  definition: Written,
  value: SmallestUnits | MetricReading['value'] | undefined,
): string {
  if (value === null || value === undefined) return '—'
  if (typeof value === 'string') return value
  return formatValue(
    definition,
    inWholeUnits(definition, value),
    definition.format === 'count' ? COUNT : NUMBER,
  )
}

/** A value on record. */
export const formatLatestReading = ({ value, ...definition }: Written & Pick<LatestReading, 'value'>) =>
  formatValue(definition, value, RECORDED)

function formatValue(
  { format, currency, unit }: Written,
  value: WholeUnits,
  form: Intl.NumberFormat,
): string {
  if (format === 'currency' && currency) return writeMoney(value, currency)
  const number = (format === 'count' ? COUNT : form).format(value)
  if (format === 'percentage') return `${number}%`
  return unit ? `${number} ${unit}` : number
}

/** Which stretch a number sums up, wherever it stands; empty for what is measured at one moment. */
export function spanLabel(days: number | null | undefined): string {
  if (!days) return ''
  return `in ${days === 1 ? 'a day' : days === 7 ? 'a week' : `${days} days`}`
}

/** Of a period with unknown days it says how many are known. */
export function periodSpan(
  { aggregation }: Pick<MetricDefinition, 'aggregation'>,
  { knownDays }: Pick<MetricReading, 'knownDays'>,
  period: InsightPeriod,
): string {
  if (aggregation === 'snapshot') return ''
  const days = insightDayCount(insightPeriodDates(period))
  return knownDays === undefined ? spanLabel(days) : `${knownDays} of ${days} days`
}
