// Closer looks at a saved measurement that are read but never saved: splits, sorted lists and further rows. Answers come
// in any order; each metric counts its requests, and only the answer to the latest one counts.
import type { InsightSnapshot, MetricDefinition, MetricReading } from '@quorvane/api-server'
import { useEffect, useRef, useState } from 'react'
import { type ApiInputs, useTRPCClient } from '../../../lib/api.ts'
import { failureMessage } from '../../../lib/errors.ts'

export interface LiveMetric {
  loading: boolean
  /** Stays on the screen while a newer one is read. */
  reading?: MetricReading
  error?: string
}
export type Sort = NonNullable<MetricDefinition['defaultSort']>

interface Live {
  /** The measurement that all this belongs to. */
  id: string
  state: Record<string, LiveMetric>
  /** What the founder chose; null hides a saved split. */
  splits: Record<string, string | null>
  sorts: Record<string, Sort>
}
const empty = (id: string): Live => ({ id, state: {}, splits: {}, sorts: {} })

type Options = Partial<Pick<ApiInputs['readInsightMetrics'], 'splits' | 'records'>>
type Merge = (next: MetricReading, before: MetricReading | undefined) => MetricReading

const withRowsBefore: Merge = (next, before) =>
  next.records && before?.records
    ? { ...next, records: { ...next.records, rows: [...before.records.rows, ...next.records.rows] } }
    : next

export const isList = ({ format }: MetricDefinition) => format === 'records'
const without = <Value>(record: Record<string, Value>, key: string) =>
  Object.fromEntries(Object.entries(record).filter(([one]) => one !== key))

export function useLiveMetrics(workspaceSlug: string, snapshot: InsightSnapshot | null, group: string) {
  const client = useTRPCClient()
  const id = snapshot?.id ?? ''
  const [kept, setKept] = useState(empty(id))
  const live = kept.id === id ? kept : empty(id)
  const shown = useRef(id)
  shown.current = id
  const requests = useRef(new Map<string, number>())
  const asked = useRef(new Map<string, Sort>())
  const keyOf = (metricId: string) => `${id}\n${metricId}`
  /** Only while the measurement is still on the screen. */
  const change = (next: (live: Live) => Live) =>
    setKept(now => (shown.current === id ? next(now.id === id ? now : empty(id)) : now))

  function claim(metricId: string) {
    const request = (requests.current.get(keyOf(metricId)) ?? 0) + 1
    requests.current.set(keyOf(metricId), request)
    return () => requests.current.get(keyOf(metricId)) === request
  }

  /** Answers whether its rows are on the screen now. */
  async function read(metricIds: string[], options: Options = {}, merge: Merge = next => next) {
    const latest = new Map(metricIds.map(metricId => [metricId, claim(metricId)]))
    const settle = (next: (metricId: string, before: LiveMetric | undefined) => LiveMetric) =>
      change(live => {
        const state = { ...live.state }
        for (const [metricId, isLatest] of latest)
          if (isLatest()) state[metricId] = next(metricId, state[metricId])
        return { ...live, state }
      })
    settle((_, before) => ({ loading: true, ...(before?.reading && { reading: before.reading }) }))
    try {
      const { readings } = await client.readInsightMetrics.query({
        workspaceSlug,
        snapshotId: id,
        metricIds,
        splits: {},
        records: {},
        ...options,
      })
      settle((metricId, before) => {
        const reading = readings.find(one => one.metricId === metricId)
        return reading
          ? { loading: false, reading: merge(reading, before?.reading) }
          : { loading: false, error: 'The source did not return this metric.' }
      })
      return shown.current === id && [...latest.values()].every(isLatest => isLatest())
    } catch (cause) {
      const error = failureMessage(cause, 'This could not be read.')
      settle((_, before) => ({ ...before, loading: false, error }))
      return false
    }
  }

  const lists = (snapshot?.definitions ?? [])
    .filter(one => isList(one) && (group === 'All' || one.group === group))
    .map(one => one.id)
  // biome-ignore lint/correctness/useExhaustiveDependencies: lists are read once when they come into view
  useEffect(() => {
    const unread = lists.filter(metricId => !live.state[metricId])
    if (id && workspaceSlug && unread.length) void read(unread)
  }, [id, workspaceSlug, lists.join('\n')])

  const savedSplits: Record<string, string> = snapshot?.query.splits ?? {}
  const splits = Object.fromEntries(
    Object.entries({ ...savedSplits, ...live.splits }).filter(
      (entry): entry is [string, string] => entry[1] !== null,
    ),
  )
  const defaultSorts = (snapshot?.definitions ?? []).flatMap(one =>
    one.defaultSort ? [[one.id, one.defaultSort] as const] : [],
  )
  const sorts: Record<string, Sort> = { ...Object.fromEntries(defaultSorts), ...live.sorts }

  return {
    state: live.state,
    splits,
    sorts,
    setSplit(metricId: string, dimension: string | null) {
      claim(metricId)
      const saved = savedSplits[metricId] ?? null
      change(live => ({
        ...live,
        state: without(live.state, metricId),
        splits:
          dimension === saved ? without(live.splits, metricId) : { ...live.splits, [metricId]: dimension },
      }))
      if (dimension && dimension !== saved) void read([metricId], { splits: { [metricId]: dimension } })
    },
    /** A new column falls first; pressed again it rises. */
    async sort(metricId: string, column: string) {
      const key = keyOf(metricId)
      const now = asked.current.get(key) ?? sorts[metricId]
      const next: Sort = {
        column,
        direction: now?.column === column && now.direction === 'desc' ? 'asc' : 'desc',
      }
      asked.current.set(key, next)
      const isShown = await read([metricId], { records: { [metricId]: { sort: next } } })
      if (asked.current.get(key) === next) asked.current.delete(key)
      if (isShown) change(live => ({ ...live, sorts: { ...live.sorts, [metricId]: next } }))
    },
    nextPage(metricId: string) {
      const { loading, reading } = live.state[metricId] ?? {}
      const cursor = reading?.records?.nextCursor
      if (!cursor || loading) return
      const sort = live.sorts[metricId]
      void read([metricId], { records: { [metricId]: { cursor, ...(sort && { sort }) } } }, withRowsBefore)
    },
  }
}
