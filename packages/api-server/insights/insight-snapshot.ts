import {
  filterLabels,
  insightPeriodLabel,
  insightQuery,
  metricDefinition,
  metricReading,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { artifactIn } from '../artifacts/artifact-in.ts'
import { type ArtifactRow, createArtifact } from '../artifacts/save-artifact.ts'
import { checked, notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { InsightSnapshot } from './records.ts'

/** Saved measurements are documents, so that they can be linked and read like any other. */
export const SNAPSHOT = 'business_measurement'

const snapshot = z.looseObject({
  source: z.looseObject({ label: z.string(), system: z.string().nullish() }),
  query: insightQuery,
  definitions: z.array(metricDefinition),
  result: z.looseObject({ generatedAt: z.string(), readings: z.array(metricReading) }),
})
/** Marks what was read for a check: it belongs to its observation, not to the Metrics page. */
export const EVIDENCE = 'evidence'
/** Marks what Quorvane read by itself. */
export const DAILY = 'daily'

type Captured = Omit<InsightSnapshot, 'id' | 'capturedAt'>

export const getInsightSnapshot = inWorkspace
  .input(z.object({ snapshotId: idOf('artifacts') }))
  .query(({ ctx: { store, workspace }, input }) => findSnapshot(store, workspace.id, input.snapshotId))

export function findSnapshot(store: Store, workspaceId: string, id: string): InsightSnapshot {
  const artifact = artifactIn(store, workspaceId, id)
  if (artifact?.type !== SNAPSHOT) throw notFound('measurement')
  return snapshotOf(artifact)
}

export const snapshotOf = ({
  id,
  created_at,
  content,
}: Pick<ArtifactRow, 'id' | 'created_at'> & { content: string }): InsightSnapshot => ({
  ...checked(snapshot, JSON.parse(content)),
  id,
  capturedAt: created_at,
})

/** Of everyone: a look at some of the customers says nothing about the company. */
export const OF_EVERYONE = `coalesce(v.content -> '$.query.filters', '{}') = '{}'`

/** Whether it was read from another tool server than the present one. */
export const isOfAnother = (source: InsightSnapshot['source'], system: string | null) =>
  Boolean(source.system && system) && source.system !== system

/**
 * What was saved of the company with the latest whole days: one may look at last year today. Of a month that isn't over,
 * those are the days up to yesterday, as they are of the last week.
 */
export function latestSnapshot(store: Store, workspaceId: string): InsightSnapshot | null {
  const latest = store.get<ArtifactRow & { content: string }>(
    `SELECT a.*, v.content FROM artifacts a JOIN artifact_versions v ON v.id = a.version_id
     WHERE a.workspace_id = ? AND a.type = '${SNAPSHOT}' AND a.tags NOT LIKE '%"${EVIDENCE}"%' AND ${OF_EVERYONE}
     ORDER BY min(julianday(v.content ->> '$.query.period.end'), julianday(a.created_at) - 1) DESC, a.rowid DESC LIMIT 1`,
    workspaceId,
  )
  return latest ? snapshotOf(latest) : null
}

export function saveSnapshot(
  store: Store,
  touch: Touch,
  workspaceId: string,
  captured: Captured,
  tags: string[] = [],
): InsightSnapshot {
  const { artifactId } = createArtifact(store, touch, workspaceId, {
    title: [
      `Metrics, ${insightPeriodLabel(captured.query.period)}`,
      ...filterLabels(captured.query.filters),
    ].join(' · '),
    type: SNAPSHOT,
    content: JSON.stringify(captured),
    tags,
    source: 'agent',
  })
  touch({ workspaceId, entity: 'metric' })
  return findSnapshot(store, workspaceId, artifactId)
}
