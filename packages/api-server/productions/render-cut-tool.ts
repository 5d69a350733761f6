import { SHORTEST_POST_LIMIT } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { outward } from '../host-tools/outward-words.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { candidatesOf } from './candidates.ts'
import { orderCut } from './cuts.ts'
import { rendersOf } from './renders.ts'
import { reviewsOf } from './reviews.ts'
import { runById } from './run.ts'

export const renderCutTool = agentTool({
  name: 'render_cut',
  description:
    'Have the chosen takes of a candidate rendered into one film. Its footage must have been reviewed. You are told when it is ready.',
  input: z.object({
    projectId: idOf('video_projects'),
    postText: outward(z.string().trim().min(1).max(SHORTEST_POST_LIMIT))
      .optional()
      .describe(
        'What is posted with this film, word for word as its readers see it. Needed once for each candidate where the production belongs to a content program, and anew where a correction of the film makes it untrue.',
      ),
  }),
  run({ services: { store }, touch, conversation }, { projectId, postText }) {
    const run = runById(store, conversation.id)
    const candidate = run && candidatesOf(store, run.id).find(({ id }) => id === projectId)
    if (!candidate) throw notFound('candidate')
    const review = reviewsOf(store, run.id).find(
      ({ stage, subjectVersionId }) => stage === 'footage' && subjectVersionId === candidate.versionId,
    )
    if (review?.decision !== 'satisfactory')
      throw new Refusal(
        'PRECONDITION_FAILED',
        review?.decision === 'human_review'
          ? 'The founder must watch the footage first. End your turn; you are told when that happened.'
          : 'Review the footage of this version first.',
      )
    const renderId = orderCut(store, touch, run, projectId, postText)
    const cut = rendersOf(store, run.id).find(({ id }) => id === renderId)!
    if (run.program_id && !cut.postText)
      throw new Refusal('BAD_REQUEST', 'Write the text of its post too: postText.')
    // Nobody is told again of one that is there.
    const status = cut.mediaId
      ? `This version is in the library as ${cut.mediaId} already. Review it.`
      : 'It is being rendered.'
    return { renderId, status }
  },
})
