import { randomUUID } from 'node:crypto'
import {
  addDays,
  insightPeriodLabel,
  metricDefinition,
  metricId,
  periodOf,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import { artifactIn } from '../artifacts/artifact-in.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { checked, notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { connectedMetrics } from './connected-metrics.ts'
import { isSameSource, sourceKeyOf, wholeSourceOf } from './reading-source.ts'
import { recordedMetrics } from './recorded-metrics.ts'
import { daysOf, isPointInTime, type ReadingRow } from './recorded-readings.ts'

const newMetric = metricDefinition
  .pick({ label: true, currency: true, unit: true, goodDirection: true })
  .extend({
    description: z.string().max(4000).describe('What is counted, and what is not.'),
    group: z.string().max(200).default('Company'),
    format: z
      .enum(['count', 'currency', 'percentage', 'duration', 'number'])
      .describe('A count is whole; a rating of 4.6 or 0.4 messages a lead is a number.'),
    aggregation: z
      .enum(['snapshot', 'total', 'average'])
      .describe(
        'How the days of a period come together: the last one, their sum, or their average. Of a snapshot the last number counts alone, whatever its source: record cash on two accounts as one sum.',
      ),
  })

const reading = z.object({
  metricId: metricId.optional().describe('A metric that read_metrics lists.'),
  metric: newMetric.optional().describe('Only for a metric that isn’t kept yet.'),
  value: z.number().describe('As people write it: 1250.5 for €1,250.50, 12.5 for 12.5%.'),
  numerator: z.number().optional(),
  denominator: z.number().optional().describe('The number of answers or cases behind the value.'),
  observedAt: z.iso
    .datetime({ offset: true })
    .describe('When the number was true; of a total or an average, a time on its last day.'),
  days: z
    .int()
    .min(1)
    .max(366)
    .default(1)
    .describe(
      'How many days a total or an average covers, the last being that of observedAt: 31 for all of March. Leave it out for a single day, and for what is true at one moment.',
    ),
  source: z
    .string()
    .trim()
    .min(1)
    .max(300)
    .describe(
      'Where the number is from, so that it can be found again: the name that earlier readings have, and behind a comma what tells more.',
    ),
  isNewSource: z
    .boolean()
    .default(false)
    .describe(
      'The metric has readings, and this is another source, whose numbers are added to theirs: two accounts of one service are two sources.',
    ),
  evidenceId: idOf('artifacts').optional().describe('The document that shows it.'),
})

export const recordReading = agentTool({
  name: 'record_reading',
  description:
    'Put a business number that you found on record, with where it is from. The founder sees the latest reading of each metric, and observations judge by them. Record only what you read yourself or the founder told you, never an estimate. A total or an average covers its whole day so far, not what came since you last looked: of one source and the same days, only what was recorded last counts, so record a corrected number once more. Record a day without any as 0, and of a share as 0 of 0: a day that isn’t on record is unknown, settles no target, and keeps periods from being compared.',
  input: reading,
  run({ services: { store }, touch, run }, { metricId, metric, evidenceId, isNewSource, ...read }) {
    const workspaceId = run.workspace_id
    if (new Date(read.observedAt) > store.now())
      throw new Refusal('BAD_REQUEST', 'A number can’t have been observed in the future.')
    if (evidenceId && !artifactIn(store, workspaceId, evidenceId)) throw notFound('document')
    requireOwn(store, workspaceId, metricId, metric?.label)
    const id = metricId ?? keepMetric(store, workspaceId, metric)
    const kept = recordedMetrics(store, workspaceId).find(one => one.id === id)
    if (!kept) throw notFound('metric')
    const isAdded = !isPointInTime(kept)
    const sourceKey = sourceKeyOf(store, id, { source: read.source, isNew: isNewSource, isAdded })
    const another = isAdded ? null : insteadOfAnother(store, id, sourceKey)
    // Compared as text, so all in one form.
    const observedAt = new Date(read.observedAt).toISOString()
    store.insert('readings', {
      id: randomUUID(),
      workspace_id: workspaceId,
      metric_id: id,
      value: read.value,
      days: read.days,
      numerator: read.numerator,
      denominator: read.denominator,
      source: read.source,
      source_key: sourceKey,
      evidence_id: evidenceId,
      run_id: run.id,
      observed_at: observedAt,
      created_at: store.now().toISOString(),
    })
    touch({ workspaceId, entity: 'metric', id })
    if (!isAdded) return { metricId: id, ...(another && { note: another }) }
    // The midnight that ends a day belongs to the next: its agent must see that yesterday's number counts for today.
    const timezone = timezoneOf(store, workspaceId)
    const days = daysOf({ observed_at: observedAt, days: read.days }, timezone)
    const note = noteOn(store, { metricId: id, sourceKey, ...days, timezone }, read)
    return { metricId: id, countsFor: insightPeriodLabel(periodOf(days, timezone)), ...(note && { note }) }
  },
})

/** What the tool server reads isn't kept here: under the same name it would stand there twice, and count nowhere. */
function requireOwn(store: Store, workspaceId: string, id?: string, label?: string) {
  const isMeant = (one: { id: string; label: string }) =>
    one.id === id || one.label.toLowerCase() === label?.toLowerCase()
  if (recordedMetrics(store, workspaceId).some(isMeant)) return
  const connected = connectedMetrics(store, workspaceId)
  const read = connected?.metrics.find(isMeant)
  if (read)
    throw new Refusal(
      'BAD_REQUEST',
      `“${read.label}” is read from ${connected!.label} alone: nothing is put on record for it. Tell what you found, and that it doesn’t count there.`,
    )
}

/** What an agent has to hear that takes one account's cash for the company's. */
function insteadOfAnother(store: Store, metricId: string, sourceKey: string): string | null {
  const latest = store.get<ReadingRow>(
    'SELECT * FROM readings WHERE metric_id = ? ORDER BY observed_at DESC, rowid DESC LIMIT 1',
    metricId,
  )
  if (!latest || isSameSource(latest.source_key, sourceKey)) return null
  return `The latest number counts alone, so this one now stands in the place of ${latest.value} from “${latest.source}”. If both hold, record what they come to together.`
}

interface Days {
  metricId: string
  sourceKey: string
  from: string
  to: string
  timezone: string
}

/**
 * Which other number of the source the one just recorded stands beside, or in the place of. The sum of a week goes on
 * counting when one of its days is corrected; one shop's number takes the place of another's where both are named as one
 * source. An agent would report either as done.
 */
function noteOn(
  store: Store,
  { metricId, sourceKey, from, to, timezone }: Days,
  { source, days }: Pick<ReadingRow, 'source' | 'days'>,
): string | null {
  const ofTheseDays = store
    .all<ReadingRow>(
      'SELECT * FROM readings WHERE metric_id = ? AND observed_at >= ? ORDER BY days DESC, rowid DESC',
      metricId,
      // In UTC, a founder's morning in the east is still the day before.
      addDays(from, -1),
    )
    .map(row => ({ ...row, ...daysOf(row, timezone) }))
    .filter(row => row.from <= to && row.to >= from && isSameSource(row.source_key, sourceKey))
  const [longest] = ofTheseDays
  if (longest && longest.days > days) {
    const label = insightPeriodLabel(periodOf(longest, timezone))
    return `${label} stands on record as one number, ${longest.value}, which counts before those of its days. If this changes it, record that one anew as well.`
  }
  const name = wholeSourceOf(source)
  const [, before] = ofTheseDays.filter(row => row.days === days && row.to === to)
  if (!name || !before || before.source.toLowerCase() === source.toLowerCase()) return null
  return `This takes the place of ${before.value} from “${before.source}”. If each counts only a part, as one shop of several, record what all of them come to together, from “${name}”.`
}

/** A metric of the same name and currency is that metric; other currencies are never added to it. */
function keepMetric(
  store: Store,
  workspaceId: string,
  metric: z.output<typeof newMetric> | undefined,
): string {
  if (!metric) throw new Refusal('BAD_REQUEST', 'Name the metric, or describe a new one.')
  const currency = metric.currency?.toUpperCase()
  if (metric.format === 'currency' && !currency)
    throw new Refusal('BAD_REQUEST', 'Say in which currency the amounts are.')
  const known = recordedMetrics(store, workspaceId).filter(
    ({ label }) => label.toLowerCase() === metric.label.toLowerCase(),
  )
  const same = known.find(one => one.currency?.toUpperCase() === currency)
  if (same) {
    const isOther =
      same.format !== metric.format ||
      same.aggregation !== metric.aggregation ||
      (metric.unit && same.unit && same.unit !== metric.unit)
    if (isOther)
      throw new Refusal(
        'BAD_REQUEST',
        `“${same.label}” is kept as ${[same.format, same.unit].filter(Boolean).join(' in ')}, ${same.aggregation}. Give it so, or name another metric.`,
      )
    return same.id
  }
  const id = randomUUID()
  store.insert('metrics', {
    id,
    workspace_id: workspaceId,
    definition: JSON.stringify(checked(metricDefinition, { ...metric, currency, id, version: '1' })),
    created_at: store.now().toISOString(),
  })
  return id
}
