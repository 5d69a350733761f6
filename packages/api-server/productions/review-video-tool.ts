import { type CreativeFinding, VERDICTS } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { candidatesOf } from './candidates.ts'
import { accept } from './confirm-review.ts'
import { inspectionsOf } from './inspections.ts'
import { rendersOf } from './renders.ts'
import { saveReview } from './reviews.ts'
import { briefOf, changeRun, runById } from './run.ts'

/** What no agent can judge from texts and pictures. */
const FOR_THE_FOUNDER = ['audio', 'motion']

export const reviewVideoTool = agentTool({
  name: 'review_video',
  description:
    'Save what you found of a candidate, one finding for each criterion of the brief. What is seen must have been looked at with look_at_video. Sound and motion are always left to the founder.',
  input: z.object({
    projectId: idOf('video_projects'),
    stage: z.enum(['footage', 'final']).describe('Its chosen takes, or its rendered cut.'),
    findings: z.array(
      z.object({
        criterionId: madeId,
        verdict: z.enum(VERDICTS).describe('"unknown" where it must be watched or heard.'),
        note: z.string().trim().min(1).max(4000).describe('What you saw.'),
      }),
    ),
  }),
  run({ services: { store }, touch, conversation }, { projectId, stage, findings }) {
    const run = runById(store, conversation.id)
    const candidate = run && candidatesOf(store, run.id).find(({ id }) => id === projectId)
    if (!candidate) throw notFound('candidate')
    const { versionId, document } = candidate
    if (stage === 'footage' && document.scenes.some(({ selectedMediaId }) => !selectedMediaId))
      throw new Refusal('PRECONDITION_FAILED', 'Choose a take for every scene first.')
    const cut = rendersOf(store, run.id).find(
      render => render.projectVersionId === versionId && render.status === 'ready',
    )
    if (stage === 'final' && !cut)
      throw new Refusal('PRECONDITION_FAILED', 'There is no finished cut of this version.')
    const films = stage === 'final' ? [cut!.mediaId] : document.scenes.map(scene => scene.selectedMediaId)
    const receipts = inspectionsOf(
      store,
      run.id,
      films.filter(id => id !== null),
    )
    const judged = briefOf(run).criteria.map(({ id, blocking, evidenceKind, description }) => {
      const found = findings.find(({ criterionId }) => criterionId === id)
      if (!found) throw new Refusal('BAD_REQUEST', `Say what you found of “${description}” (${id}) too.`)
      if (found.verdict === 'pass' && evidenceKind === 'visual' && !receipts.length)
        throw new Refusal(
          'PRECONDITION_FAILED',
          `Look with look_at_video before you say that this is seen, or say “unknown”: ${description}`,
        )
      const isOpen = found.verdict === 'pass' && FOR_THE_FOUNDER.includes(evidenceKind)
      return {
        blocking,
        finding: { ...found, verdict: isOpen ? 'unknown' : found.verdict } as CreativeFinding,
      }
    })
    const has = (verdict: CreativeFinding['verdict']) =>
      judged.some(({ blocking, finding }) => blocking && finding.verdict === verdict)
    const decision = has('fail') ? 'revise' : has('unknown') ? 'human_review' : 'satisfactory'
    const review = saveReview(store, run.workspace_id, {
      version: 1,
      revision: 0,
      title: stage === 'final' ? 'Review of the cut' : 'Review of the footage',
      runId: run.id,
      subjectVersionId: versionId,
      stage,
      inspectionReceiptIds: receipts,
      findings: judged.map(({ finding }) => finding),
      decision,
    })
    // The founder is shown the cut that waits for their eye.
    if (stage === 'final' && cut && decision !== 'revise')
      changeRun(store, run.id, { selected_render_id: cut.id }, { raises: false })
    if (decision === 'satisfactory') accept(store, touch, run.workspace_id, review)
    return { decision, reviewId: review.id }
  },
})
