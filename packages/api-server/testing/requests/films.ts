import type { MediaGenerationRequest } from '@quorvane/operating-contracts'
import { finishProduction } from '../../sample/finish-production.ts'
import { calls } from '../../sample/sample-agent.ts'
import type { Company, Requests } from './company.ts'

export const paidVideo: MediaGenerationRequest = {
  title: 'Dawn',
  prompt: 'Boats leave at dawn.',
  model: 'seedance-2.5',
  mode: 'text-to-video',
  durationSeconds: 10,
  resolution: '720p',
  aspectRatio: '9:16',
  generateAudio: true,
  referenceMediaIds: [],
}

/** Its agent waits for the founder's word to begin. */
export async function production(
  { founder, own }: Pick<Company, 'founder' | 'own'>,
  { missionId }: { missionId?: string } = {},
) {
  const { runId } = await founder.createCreativeRun({
    ...own,
    missionId,
    requestKey: crypto.randomUUID(),
    brief: {
      version: 1,
      revision: 0,
      title: 'The season opens',
      audience: 'Boaters',
      message: 'Come back.',
      callToAction: '',
      topic: '',
      durationSeconds: 10,
      criteria: [{ id: 'seen', description: 'A boat is shown.', blocking: true, evidenceKind: 'visual' }],
      referenceMediaIds: [],
      referenceHashes: {},
      companySourceVersionIds: [],
      candidateProjectIds: [],
    },
  })
  return { ...own, runId }
}

const read = async ({ founder }: Company, run: { workspaceSlug: string; runId: string }) =>
  (await founder.getCreativeRun(run))!

/** With a take for its only scene. */
async function candidate(company: Company) {
  const { agent, founder } = company
  const run = await production(company)
  await founder.resumeCreativeRun({ ...run, expectedRevision: 0 })
  const scene = {
    title: 'Dawn',
    prompt: 'Boats',
    durationSeconds: 10,
    selectedMediaId: await company.film(),
  }
  const saves = calls('save_candidate', { title: 'Dawn', script: 'Come back.', scenes: [scene] })
  const [saved] = (await agent.reports(run.runId, saves)) as [{ projectId: string }]
  return { ...run, projectId: saved.projectId }
}

/** For the agent of one production, as far as the founder's settings let it. */
async function allowance(company: Company) {
  const { founder, own } = company
  const policy = await founder.getCreativePolicy(own)
  const bounded = {
    ...policy,
    mode: 'bounded_task' as const,
    defaultTaskLimitCents: 1000,
    dailyLimitCents: 1000,
  }
  await founder.setCreativePolicy({ ...own, expectedRevision: policy.revision, policy: bounded })
  const run = await production(company)
  const { briefVersionId } = await read(company, run)
  const limits = { maxCostCents: 1000, maxAttempts: 1, allowedModels: ['seedance-2.5'], formatVersionIds: [] }
  return {
    ...own,
    allowance: {
      version: 1 as const,
      scope: 'run' as const,
      subjectId: run.runId,
      subjectVersionId: briefVersionId,
      ...limits,
      referenceMediaIds: [],
      referenceHashes: {},
      expiresAt: new Date(Date.now() + 86_400_000).toISOString(),
    },
  }
}

export const ofFilms: Requests = {
  registerCreativeReference: company => company.upload(),
  proposeMediaGeneration: async ({ own }) => ({ ...own, request: paidVideo }),
  async setCreativePolicy({ founder, own }) {
    const policy = await founder.getCreativePolicy(own)
    return { ...own, expectedRevision: policy.revision, policy: { ...policy, paused: true } }
  },
  async resumeCreativeRun(company) {
    return { ...(await production(company)), expectedRevision: 0 }
  },
  async renderVideoProject(company) {
    const { projectId, ...run } = await candidate(company)
    const { document } = await company.founder.getVideoProject({ ...company.own, projectId })
    return { ...run, projectId, expectedRevision: document.revision }
  },
  async selectCreativeRender(company) {
    const run = await production(company)
    finishProduction(company.services.store, company.place.workspaceId, run.runId, await company.picture())
    const { revision, renders } = await read(company, run)
    return { ...run, expectedRevision: revision, renderId: renders[0]!.id }
  },
  async confirmCreativeReview(company) {
    const { projectId, ...run } = await candidate(company)
    const findings = [{ criterionId: 'seen', verdict: 'unknown', note: 'Too dark.' }]
    await company.agent.reports(run.runId, calls('review_video', { projectId, stage: 'footage', findings }))
    const { revision, findings: reviews } = await read(company, run)
    return {
      ...company.own,
      review: reviews[0]!,
      expectedRunRevision: revision,
      confirmedCriterionIds: ['seen'],
    }
  },
  proposeCreativeAllowance: allowance,
  async revokeCreativeAllowance(company) {
    const asked = await allowance(company)
    await company.founder.proposeCreativeAllowance(asked)
    const run = { ...company.own, runId: asked.allowance.subjectId }
    const { id, hash } = (await read(company, run)).pendingAllowances[0]!
    await company.approve(id, hash)
    return { ...company.own, actionId: id }
  },
}
