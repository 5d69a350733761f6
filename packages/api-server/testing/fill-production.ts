import { randomUUID } from 'node:crypto'
import type { Services } from '../context.ts'
import { calls, type sampleAgent } from '../sample/sample-agent.ts'
import type { Founder } from '../sample/sample-founder.ts'

/** A production with a candidate, a paid take on its way, a cut and a review of it. */
export async function fillProduction(
  { store }: Services,
  founder: Founder,
  agent: ReturnType<typeof sampleAgent>,
  { workspaceSlug, workspaceId }: { workspaceSlug: string; workspaceId: string },
  marker: string,
) {
  const criterion = { id: 'seen', description: marker, blocking: true, evidenceKind: 'visual' as const }
  const { runId } = await founder.createCreativeRun({
    workspaceSlug,
    requestKey: randomUUID(),
    brief: {
      version: 1,
      revision: 0,
      title: marker,
      audience: marker,
      message: marker,
      callToAction: marker,
      topic: '',
      durationSeconds: 10,
      criteria: [criterion],
      referenceMediaIds: [],
      referenceHashes: {},
      companySourceVersionIds: [],
      candidateProjectIds: [],
    },
  })
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: 0 })
  const scenes = [{ title: marker, prompt: marker, durationSeconds: 10 }]
  const [saved] = await agent.reports(
    runId,
    calls('save_candidate', { title: marker, script: marker, scenes }),
  )
  const {
    projectId,
    versionId,
    scenes: made,
  } = saved as {
    projectId: string
    versionId: string
    scenes: { id: string }[]
  }
  const take = { projectId, sceneId: made[0]!.id, prompt: marker, durationSeconds: 10 }
  const [{ id: actionId }] = (await agent.reports(runId, calls('generate_take', take))) as [{ id: string }]
  const common = { workspace_id: workspaceId }
  const file = store.get<{ id: string }>('SELECT id FROM media WHERE workspace_id = ?', workspaceId)!
  const review = {
    id: randomUUID(),
    version: 1,
    revision: 0,
    title: marker,
    runId,
    subjectVersionId: versionId,
    stage: 'footage',
    inspectionReceiptIds: [],
    findings: [{ criterionId: 'seen', verdict: 'unknown', note: marker }],
    decision: 'human_review',
  }
  store.write(() => {
    store.run(`UPDATE actions SET status = 'Executed' WHERE id = ?`, actionId)
    store.insert('generations', {
      ...common,
      action_id: actionId,
      state: 'uncertain',
      error: marker,
      submitted_at: store.now().toISOString(),
    })
    store.insert('creative_reviews', {
      ...common,
      id: review.id,
      run_id: runId,
      review: JSON.stringify(review),
    })
    store.insert('creative_inspections', {
      ...common,
      id: randomUUID(),
      run_id: runId,
      media_id: file.id,
      at_seconds: '[1]',
      created_at: store.now().toISOString(),
    })
    store.insert('creative_renders', {
      ...common,
      id: randomUUID(),
      run_id: runId,
      project_id: projectId,
      project_version_id: versionId,
      document: JSON.stringify({ title: marker }),
      status: 'ready',
      created_at: store.now().toISOString(),
    })
  })
}
