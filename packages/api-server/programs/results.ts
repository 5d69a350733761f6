import { z } from 'zod'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { findProgram } from './program.ts'
import { type ProgramReading, readingsOf } from './readings.ts'
import type { ComparisonGroup, ContentProgramResults } from './records.ts'

export const getContentProgramResults = inWorkspace
  .input(z.object({ programId: idOf('content_programs') }))
  .query(({ ctx: { store, workspace }, input }): ContentProgramResults => {
    const { id } = findProgram(store, workspace.id, input.programId)
    const { readings, truncated } = readingsOf(store, id)
    return {
      snapshots: readings.map(({ postId: _, ageDays: __, metrics, ...reading }) => ({
        ...reading,
        metrics: metrics.map(metric => ({ definition: labelOf(metric.id), value: metric.value, unit: '' })),
      })),
      comparisons: truncated ? [] : comparisonsOf(readings),
      truncated,
    }
  })

/** Counts speak for themselves: the label is their unit. */
const labelOf = (metricId: string) => {
  const words = metricId.replaceAll('_', ' ')
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** Attention first. */
const ORDER = ['views', 'impressions', 'reach', 'likes', 'comments', 'shares', 'saves', 'clicks']
const placeOf = (metricId: string) => (ORDER.includes(metricId) ? ORDER.indexOf(metricId) : ORDER.length)

/** Posts are compared by their first week: a younger one has had less time. */
const COMPARED_DAYS = 7
/** Fewer tell nothing. */
const POOL = 3

/** The newest version first, account by account. */
function comparisonsOf(readings: readonly ProgramReading[]): ComparisonGroup[] {
  const places = new Map<string, ProgramReading[]>()
  for (const reading of readings) {
    const place = JSON.stringify([reading.programVersionId, reading.platform, reading.accountId])
    places.set(place, [...(places.get(place) ?? []), reading])
  }
  return [...places.values()].flatMap(there => {
    const metricIds = [...new Set(there.flatMap(({ metrics }) => metrics.map(({ id }) => id)))]
    return metricIds
      .sort((one, other) => placeOf(one) - placeOf(other))
      .map((metricId): ComparisonGroup => {
        const countOf = ({ metrics }: ProgramReading) =>
          metrics.find(({ id, status }) => id === metricId && status === 'available')?.value ?? null
        const isComparable = (one: ProgramReading) =>
          one.ageDays >= COMPARED_DAYS && one.population === 'organic' && countOf(one) !== null
        const comparable = there.filter(isComparable)
        const { programVersionId, platform, accountId, accountLabel } = there[0]!
        return {
          programVersionId,
          platform,
          accountId,
          accountLabel,
          metricId,
          definitionId: metricId,
          definition: labelOf(metricId),
          unit: '',
          hasPerformancePool: comparable.length >= POOL,
          comparable: comparable.map(one => ({
            id: one.id,
            metric: { value: countOf(one) },
            ageDays: one.ageDays,
          })),
          excluded: there.filter(one => !isComparable(one)).map(({ id }) => ({ id })),
        }
      })
  })
}
