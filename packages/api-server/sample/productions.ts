import { randomUUID } from 'node:crypto'
import type { CreativeBrief } from '@quorvane/operating-contracts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { uprightFilm } from './harbour-clips.ts'
import { keepMedia, keepSampleFile } from './keep-media.ts'
import { calls } from './sample-agent.ts'
import { DAY, HOUR, says, type WorkspaceScene } from './scene.ts'

interface Story {
  film: 'dawn' | 'berths'
  title: string
  audience: string
  message: string
  scenes: { title: string; prompt: string; caption: string }[]
}

/** One film is finished; the other waits for the founder to watch it. */
export async function sampleProductions(stage: WorkspaceScene) {
  const { clock } = stage
  clock.minutesAgo(5 * DAY)
  const finished = await untilReviewed(stage, {
    film: 'dawn',
    title: 'The harbour wakes up',
    audience: 'Harbour masters of small marinas',
    message: 'Your season opens without a single phone call.',
    scenes: [
      { title: 'First sail', prompt: 'One boat comes in at dawn.', caption: 'The first boats are back.' },
      { title: 'Evening', prompt: 'Lamps go on along the pier.', caption: 'And your evenings are free.' },
    ],
  })
  await watched(stage, finished, 'final')
  clock.minutesAgo(3 * HOUR)
  await untilReviewed(stage, {
    film: 'berths',
    title: 'A berth in two taps',
    audience: 'Boaters who plan a weekend away',
    message: 'See which guest berths are free, and take one before you cast off.',
    scenes: [
      { title: 'Free berths', prompt: 'Guest berths are taken one by one.', caption: 'See what is free.' },
      { title: 'Coming in', prompt: 'A boat comes in calmly.', caption: 'Take it before you sail.' },
    ],
  })
}

const criteria: CreativeBrief['criteria'] = [
  {
    id: 'primary-message',
    description: 'The message is said in words.',
    blocking: true,
    evidenceKind: 'script',
  },
  { id: 'boat', description: 'A boat is to be seen.', blocking: true, evidenceKind: 'visual' },
  { id: 'calm', description: 'It moves calmly, without jumps.', blocking: true, evidenceKind: 'motion' },
]
const findings = [
  { criterionId: 'primary-message', verdict: 'pass', note: 'Both captions together say it.' },
  { criterionId: 'boat', verdict: 'pass', note: 'In both scenes.' },
  { criterionId: 'calm', verdict: 'unknown', note: 'Still pictures don’t show how it moves.' },
]

async function untilReviewed(stage: WorkspaceScene, story: Story): Promise<string> {
  const { services, accountId, founder, agent, workspaceSlug } = stage
  const captions = story.scenes.map(({ caption }) => caption)
  const { takes, cut } = await uprightFilm(story.film, captions)
  const mediaIds: string[] = []
  for (const take of takes) mediaIds.push(await keepMedia(stage, take))
  const { title, audience, message } = story
  const { runId } = await founder.createCreativeRun({
    workspaceSlug,
    requestKey: randomUUID(),
    brief: {
      version: 1,
      revision: 0,
      title,
      audience,
      message,
      callToAction: 'Open the berth plan.',
      topic: '',
      durationSeconds: 8,
      criteria,
      referenceMediaIds: mediaIds,
      referenceHashes: {},
      companySourceVersionIds: [],
      candidateProjectIds: [],
    },
  })
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: 0 })
  const scenes = story.scenes.map((scene, index) => ({
    ...scene,
    durationSeconds: 4,
    selectedMediaId: mediaIds[index],
  }))
  const script = captions.join('\n')
  const [saved] = await agent.reports(runId, calls('save_candidate', { title, script, scenes }))
  const { projectId } = saved as { projectId: string }
  const review = (stage: string) => calls('review_video', { projectId, stage, findings })
  await agent.reports(
    runId,
    ...mediaIds.map(mediaId => calls('look_at_video', { mediaId })),
    review('footage'),
    says('Both scenes use what is in your library, so nothing was spent. Please watch how they move.'),
  )
  await agent.ends(runId)
  await watched(stage, runId, 'footage')

  const { revision } = (await founder.getCreativeRun({ workspaceSlug, runId }))!
  await founder.resumeCreativeRun({ workspaceSlug, runId, expectedRevision: revision })
  const [ordered] = await agent.reports(runId, calls('render_cut', { projectId }))
  await agent.ends(runId)
  const workspace = findWorkspace(services.store, accountId, workspaceSlug)
  const { key } = await keepSampleFile(services.store, workspace.id, cut)
  await agent.renders((ordered as { renderId: string }).renderId, key)
  const { renders } = (await founder.getCreativeRun({ workspaceSlug, runId }))!
  await agent.reports(
    runId,
    calls('look_at_video', { mediaId: renders[0]!.mediaId }),
    review('final'),
    says('The cut is there. Please watch it once: I can’t judge how it moves.'),
  )
  await agent.ends(runId)
  return runId
}

/** The founder watched, and found it calm. */
async function watched(
  { founder, workspaceSlug }: WorkspaceScene,
  runId: string,
  stage: 'footage' | 'final',
) {
  const run = (await founder.getCreativeRun({ workspaceSlug, runId }))!
  await founder.confirmCreativeReview({
    workspaceSlug,
    review: run.findings.find(review => review.stage === stage)!,
    expectedRunRevision: run.revision,
    confirmedCriterionIds: ['calm'],
  })
}
