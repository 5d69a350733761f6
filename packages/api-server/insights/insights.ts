// The Metrics page: what can be read, what was saved, and reading it anew.
import { insightQuery, metricId } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { DAILY, EVIDENCE, findSnapshot, OF_EVERYONE, SNAPSHOT } from './insight-snapshot.ts'
import { pinnedMetrics } from './latest-readings.ts'
import { measure } from './measure.ts'
import { metricSource, readMetrics } from './metric-source.ts'
import type { InsightSnapshot, InsightsState, MetricReading } from './records.ts'

/**
 * Of the founder's own, and as many of those that came by themselves: none pushes out the others, nor do the same days
 * that were read again and again while agents put numbers on record.
 */
const KEPT_IN_SIGHT = 50

export const getInsights = inWorkspace.query(({ ctx: { store, workspace } }): InsightsState => {
  const source = metricSource(store, workspace.id)
  const history = store.all<InsightsState['history'][number]>(
    `SELECT id, createdAt, title FROM (
       SELECT max(rowid) AS place, id, created_at AS createdAt, title,
         row_number() OVER (PARTITION BY tags LIKE '%"${DAILY}"%' ORDER BY max(rowid) DESC) AS nth
       FROM artifacts WHERE workspace_id = ? AND type = '${SNAPSHOT}' AND tags NOT LIKE '%"${EVIDENCE}"%'
       GROUP BY iif(tags LIKE '%"${DAILY}"%', title, id)
     ) WHERE nth <= ${KEPT_IN_SIGHT} ORDER BY place DESC`,
    workspace.id,
  )
  const latest = store.get<{ id: string }>(
    `SELECT a.id FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
     WHERE a.workspace_id = ? AND a.type = '${SNAPSHOT}' AND a.tags NOT LIKE '%"${EVIDENCE}"%' AND ${OF_EVERYONE}
     ORDER BY a.rowid DESC LIMIT 1`,
    workspace.id,
  )
  return {
    connection: source && {
      status: source.status,
      catalog: { source: { label: source.label }, metrics: source.metrics },
      pinnedMetricIds: pinnedMetrics(store, workspace.id),
    },
    snapshot: latest ? findSnapshot(store, workspace.id, latest.id) : null,
    history,
  }
})

export const pinInsight = inWorkspace
  .input(z.object({ metricId, pinned: z.boolean() }))
  .mutation(({ ctx: { store, workspace }, input }): void =>
    store.write(touch => {
      touch({ workspaceId: workspace.id, entity: 'metric', id: input.metricId })
      if (!input.pinned)
        store.run(
          'DELETE FROM pinned_metrics WHERE workspace_id = ? AND metric_id = ?',
          workspace.id,
          input.metricId,
        )
      else if (!metricSource(store, workspace.id)?.metrics.some(metric => metric.id === input.metricId))
        throw notFound('metric')
      else
        store.run(
          'INSERT OR IGNORE INTO pinned_metrics (workspace_id, metric_id) VALUES (?, ?)',
          workspace.id,
          input.metricId,
        )
    }),
  )

/** Reads the metrics and saves what they say; a measurement of everyone is the company's latest from then on. */
export const refreshInsights = inWorkspace
  .input(z.object({ query: insightQuery, group: z.string().max(200) }))
  .mutation(async ({ ctx, input }): Promise<InsightSnapshot> => {
    return measure(ctx, ctx.workspace.id, input.query)
  })

const records = z.record(
  z.string(),
  z.object({
    sort: z.object({ column: z.string(), direction: z.enum(['asc', 'desc']) }).optional(),
    cursor: z.string().optional(),
  }),
)

/** A closer look at some metrics of a saved measurement; saves nothing. */
export const readInsightMetrics = inWorkspace
  .input(
    z.object({
      snapshotId: idOf('artifacts'),
      metricIds: insightQuery.shape.metricIds,
      splits: z.record(z.string(), z.string()).default({}),
      records: records.default({}),
    }),
  )
  .query(async ({ ctx, input }): Promise<{ readings: MetricReading[] }> => {
    const { query } = findSnapshot(ctx.store, ctx.workspace.id, input.snapshotId)
    const { metricIds, splits, records } = input
    const { captured } = await readMetrics(ctx, ctx.workspace.id, { ...query, metricIds, splits, records })
    return { readings: captured.result.readings }
  })
