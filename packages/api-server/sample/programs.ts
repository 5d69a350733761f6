// A series of short films that has run for a month, and one that is still a draft.
import { changeRun } from '../productions/run.ts'
import { createRun } from '../productions/runs.ts'
import { findProgram, versionOf } from '../programs/program.ts'
import { slotBrief } from '../programs/slot-brief.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { finishProduction } from './finish-production.ts'
import { seriesFilms } from './harbour-clips.ts'
import { keepMedia } from './keep-media.ts'
import { putPost } from './posts.ts'
import { DAY, type WorkspaceScene } from './scene.ts'

const TOPICS = [
  'How deep is the water at low tide?',
  'Who pays when a guest arrives late?',
  'What a free berth looks like on the map',
  'Moving a stay without a phone call',
  'Why the harbour office closes at six',
]
/** What the agent wrote for the films of the first topics. */
const POSTS = [
  'Two boats touched ground here last June, both on a falling tide. The depth beside each berth is now on the map, for the hour at which you arrive. See your harbour’s map at tidewater.example',
  'A guest who arrives at eleven at night used to cost you an evening, or the fee. Now the berth stays theirs, and the bill is settled before they tie up. See how at tidewater.example',
  'Green means free, until when is written beside it. That is all a boater has to learn. See your piers in these colours at tidewater.example',
]
/** Of the first topics, what a week brought as views and likes; the last one is only a few days old. */
const WEEKS: [views: number, likes: number][] = [
  [1240, 31],
  [2910, 96],
  [1575, 40],
]
const STARTED = 27

export async function samplePrograms(scene: WorkspaceScene) {
  const { services, accountId, founder, clock, workspaceSlug } = scene
  const { store } = services
  const { id: workspaceId } = findWorkspace(store, accountId, workspaceSlug)
  clock.minutesAgo((STARTED + 2) * DAY)
  const { id: formatId } = await founder.saveContentFormat({
    workspaceSlug,
    document: {
      title: 'One question, answered on the pier',
      structure:
        'Open on the question as a caption over the harbour. Show the answer in the product. Close with the boat moored.',
      brandDirection: 'Calm and warm, no talking heads, no music louder than the water.',
      referenceMediaIds: [],
      tags: ['harbour', 'pier'],
      criteria: [
        { id: 'main-message', description: 'The answer can be read without sound.', blocking: true },
      ],
    },
  })
  const common = {
    formatIds: [formatId],
    destinations: [],
    offer: 'See your harbour’s map at tidewater.example',
  }
  const { id } = await founder.saveContentProgram({
    workspaceSlug,
    document: {
      ...common,
      title: 'Questions from the pier',
      audience: 'Harbour masters of small marinas',
      objective: 'Answer one question that guests ask every week',
      topics: TOPICS,
      cronExpression: '0 9 * * 2',
      measurementQuestion: 'Do answers to money questions hold people longer than those about the water?',
    },
  })
  const row = findProgram(store, workspaceId, id)
  // Nothing that publishes is connected to the sample, so it can't be activated as others are.
  const document = {
    ...(JSON.parse(row.document) as object),
    destinations: [{ connectionId: 'none', accountId: 'linkedin', platform: 'linkedin' }],
  }
  store.write(() =>
    store.run(
      `UPDATE content_programs SET document = ?, state = 'active', counts_from = ? WHERE id = ?`,
      JSON.stringify(document),
      store.now().toISOString(),
      id,
    ),
  )
  for (const [index, bytes] of (await seriesFilms()).entries()) {
    const day = index * 7 - STARTED
    clock.minutesAgo((1 - day) * DAY)
    const filmId = await keepMedia(scene, { bytes, title: `${TOPICS[index]} · final cut` })
    store.write(() => {
      const program = findProgram(store, workspaceId, id)
      const runId = createRun(store, workspaceId, { brief: slotBrief(store, program), programId: id })
      changeRun(store, runId, { paused: 0 })
      finishProduction(store, workspaceId, runId, filmId)
      store.run('UPDATE creative_renders SET post_text = ? WHERE run_id = ?', POSTS[index]!, runId)
      store.insert('program_slots', {
        run_id: runId,
        workspace_id: workspaceId,
        program_id: id,
        version_id: versionOf(program),
        refusal: 'Posted by hand.',
        film_id: filmId,
        created_at: store.now().toISOString(),
      })
      store.run('UPDATE content_programs SET topic_cursor = topic_cursor + 1 WHERE id = ?', id)
    })
    const week = { linkedin: WEEKS[index]! }
    putPost(scene, null, { text: POSTS[index]!, on: ['linkedin'], day, week, filmId })
  }
  await learn(scene, id)
  clock.minutesAgo(DAY)
  await founder.saveContentProgram({
    workspaceSlug,
    document: {
      ...common,
      title: 'First week at a new marina',
      audience: 'Marinas that are about to join',
      objective: 'Show how little there is to set up',
      topics: ['Berths and prices', 'Opening hours', 'The first booking'],
      cronExpression: '0 8 1 * *',
      measurementQuestion: 'Do marinas that saw it need fewer calls in their first week?',
    },
  })
}

async function learn({ founder, clock, workspaceSlug }: WorkspaceScene, programId: string) {
  const { versionId } = await founder.getContentProgram({ workspaceSlug, id: programId })
  const { snapshots } = await founder.getContentProgramResults({ workspaceSlug, programId })
  const propose = (
    title: string,
    decision: 'repeat' | 'collect_more',
    rationale: string,
    limitations: string[],
  ) =>
    founder.proposeFounderContentDecision({
      workspaceSlug,
      decision: {
        version: 1,
        title,
        programId,
        programVersionId: versionId,
        decision,
        evidenceIds: snapshots.slice(0, 4).map(({ id }) => id),
        rationale,
        limitations,
        status: 'proposed',
      },
    })
  clock.minutesAgo(6 * DAY)
  const { id } = await propose(
    'Put the question on the first frame',
    'repeat',
    'Both films that opened with the question as a caption kept their likes in step with their views.',
    ['Three posts so far'],
  )
  await founder.decideContentLearning({ workspaceSlug, id, expectedRevision: 1, status: 'accepted' })
  clock.minutesAgo(2 * DAY)
  await propose(
    'Money before water',
    'collect_more',
    'The film about late guests was seen twice as often as the others. One film is no pattern: produce a second money question before the order of topics changes.',
    ['One post about money', 'It went out in a holiday week'],
  )
}
