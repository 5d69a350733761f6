import { z } from 'zod'
import { artifactIn } from '../artifacts/artifact-in.ts'
import { checked, notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import type { InsightSnapshot } from './records.ts'

export const SNAPSHOT = 'business_measurement'

const snapshot = z.looseObject({
  definitions: z.array(z.looseObject({ id: z.string(), label: z.string() })),
  source: z.looseObject({ label: z.string() }),
  query: z.looseObject({
    period: z.object({ start: z.string(), end: z.string(), timezone: z.string() }),
  }),
})

export const getInsightSnapshot = inWorkspace
  .input(z.object({ snapshotId: idOf('artifacts') }))
  .query(({ ctx: { store, workspace }, input }): InsightSnapshot => {
    const artifact = artifactIn(store, workspace.id, input.snapshotId)
    if (artifact?.type !== SNAPSHOT) throw notFound('measurement')
    return { ...checked(snapshot, JSON.parse(artifact.content)), id: artifact.id }
  })
