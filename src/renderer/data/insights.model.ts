import type { LatestReading, MetricDefinition, MetricReading } from '@quorvane/api-server'
import { currencyDigits } from '@quorvane/operating-contracts'

type Written = Pick<MetricDefinition, 'format'> & Partial<Pick<MetricDefinition, 'currency' | 'unit'>>

/** A value as a metrics source gives it: amounts in the currency's smallest unit. */
export function formatInsight(definition: Written, value: MetricReading['value'] | undefined): string {
  const { format, currency, unit } = definition
  if (value === null || value === undefined) return '—'
  if (typeof value === 'string') return value
  if (format === 'currency' && currency)
    return new Intl.NumberFormat(undefined, { style: 'currency', currency }).format(
      value / 10 ** currencyDigits(currency),
    )
  const number = new Intl.NumberFormat(undefined, {
    maximumFractionDigits: format === 'count' ? 0 : 1,
  }).format(value)
  if (format === 'percentage') return `${number}%`
  return unit ? `${number} ${unit}` : number
}

const PLAIN = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 })

/** A value on record, which is in whole units. */
export function formatLatestReading({
  value,
  format,
  currency,
  unit,
}: Pick<LatestReading, 'value' | 'format'> & Partial<Pick<LatestReading, 'currency' | 'unit'>>): string {
  const number = PLAIN.format(value)
  if (format === 'percentage') return `${number}%`
  return `${number} ${(format === 'currency' ? currency : unit) ?? ''}`.trim()
}
