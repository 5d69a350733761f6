import type { Measure, MetricDefinition, ObservationConfig } from '@quorvane/api-server'
import { dayIn, newMeasure, newObservation, startOfDay } from '@quorvane/operating-contracts'
import { sessionDefaults } from '../../../data/session-models.ts'
import { deviceZone } from '../../../lib/dates.ts'

const numbered = (index: number) => `Measure ${index + 1}`

export const measureAfter = (measures: Measure[]) => newMeasure(numbered(measures.length))

/** With a metric it begins with a measure of it, today. */
export const newConfig = (missionId: string | null, metricId: string | null = null) =>
  newObservation(
    { name: '', guidance: '', ...sessionDefaults('claude', 'basic'), timezone: 'UTC' },
    metricId
      ? {
          missionId,
          measures: [newMeasure(numbered(0), { metricId })],
          startedAt: startOf(dayIn(new Date(), deviceZone()), 'UTC'),
        }
      : { missionId },
  )

/**
 * Names the definition under which a metric was chosen, also when the catalog came later than the choice. What begins with
 * a metric asks about it, unless the founder asks something else.
 */
export function withVersions(config: ObservationConfig, catalog: MetricDefinition[] = []): ObservationConfig {
  const { measures } = config.observation
  const completed = measures.map((measure, index) => {
    const metric = catalog.find(one => one.id === measure.metricId)
    if (!metric || measure.definitionVersion !== null) return measure
    const isUnnamed = measure.label === numbered(index)
    return { ...measure, definitionVersion: metric.version, ...(isUnnamed && { label: metric.label }) }
  })
  const [first] = completed
  const isWatched = !config.name && !config.guidance && first && first !== measures[0]
  const question = isWatched && {
    name: first.label.slice(0, 120),
    guidance: 'Does this change clearly? If so, why?',
  }
  return { ...config, ...question, observation: { ...config.observation, measures: completed } }
}

/** What an observation lacks before it can start. */
export function missing({ observation: { startedAt, measures } }: ObservationConfig): string[] {
  const active = measures.filter(measure => measure.status === 'active')
  return [
    !startedAt && 'Choose the observation start or launch date.',
    !active.length && 'Add at least one active measure.',
    active.some(({ metricId, definitionVersion }) => !metricId || definitionVersion === null) &&
      'Choose a metric for every active measure, or pause measures that are not ready.',
  ].filter(item => item !== false)
}

export const startOf = (day: string, timezone: string) => startOfDay(day, timezone).toISOString()

/** The day on which it started, as its own time zone counts. */
export const startDay = ({ timezone, observation: { startedAt } }: ObservationConfig) =>
  startedAt ? dayIn(new Date(startedAt), timezone) : null

/** The account's zone may be known only after a start was chosen: that stays on its day. */
export function inZone(config: ObservationConfig, timezone: string | null): ObservationConfig {
  if (!timezone || timezone === config.timezone) return config
  const day = startDay(config)
  const startedAt = day && startOf(day, timezone)
  return { ...config, timezone, observation: { ...config.observation, startedAt } }
}

/** The id in a link to a saved measurement; any other text is taken for the id itself. */
export const snapshotIdIn = (text: string) => /[?&]snapshot=([0-9a-f-]+)/i.exec(text)?.[1] ?? text

export type FilterKind = 'string' | 'number' | 'boolean'

/** The filter as it would be saved; nothing while it can't be. */
export function filterValue(kind: FilterKind, text: string): string | number | boolean | null {
  if (kind === 'string') return text
  if (kind === 'boolean') return text === 'true'
  return text.trim() && Number.isFinite(Number(text)) ? Number(text) : null
}
