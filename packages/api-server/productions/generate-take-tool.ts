import { isDeepStrictEqual } from 'node:util'
import { GENERATION_MODES, type generateMediaAction, type PayloadOf } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { generationsOf, isUnderWay } from '../creative/generation.ts'
import { proposeGeneration } from '../creative/propose-generation.ts'
import { policyOf } from '../creative/spending.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { approveWithin, beyondAllowance } from './allowance.ts'
import { candidatesOf } from './candidates.ts'
import { runById } from './run.ts'
import { dropWaitingTake } from './take-of-scene.ts'

export const generateTakeTool = agentTool({
  name: 'generate_take',
  description:
    'Ask for a paid take of one scene. Within an approved allowance it is asked for at once; otherwise it waits for the founder. Either way you are told when the film is in the library.',
  input: z.object({
    projectId: idOf('video_projects'),
    sceneId: madeId,
    prompt: z.string().trim().min(1).max(10_000),
    model: z.string().max(100).default('seedance-2.5'),
    mode: z
      .enum(GENERATION_MODES)
      .optional()
      .describe('Left out: reference-to-video with references, else text-to-video, which shows none.'),
    durationSeconds: z.int().min(4).max(30),
    referenceMediaIds: z.array(idOf('media')).max(9).default([]).describe('@Image1 and so on in the prompt.'),
    referenceVideoMediaIds: z.array(idOf('media')).max(10).optional(),
    generateAudio: z.boolean().default(true),
  }),
  run({ services, accountId, touch, conversation }, { projectId, sceneId, ...asked }) {
    const { store } = services
    const run = runById(store, conversation.id)
    if (!run) throw notFound('creative run')
    const { document } = candidatesOf(store, run.id).find(({ id }) => id === projectId) ?? {}
    const scene = document?.scenes.find(({ id }) => id === sceneId)
    if (!document || !scene) throw notFound('scene')
    const hasReferences = asked.referenceMediaIds.length + (asked.referenceVideoMediaIds?.length ?? 0) > 0
    // It would be made, and paid, without them.
    if (asked.mode === 'text-to-video' && hasReferences)
      throw new Refusal(
        'BAD_REQUEST',
        'text-to-video shows no references. Ask for reference-to-video, or leave them out.',
      )
    const place = { workspaceId: run.workspace_id, missionId: run.id }
    dropWaitingTake(store, touch, run.workspace_id, { projectId, sceneId })
    const { id } = proposeGeneration(services, touch, place, {
      ...asked,
      mode: asked.mode ?? (hasReferences ? 'reference-to-video' : 'text-to-video'),
      title: `${document.title} — ${scene.title}`.slice(0, 160),
      resolution: '720p',
      aspectRatio: document.aspectRatio,
      studioProjectId: projectId,
      studioSceneId: sceneId,
    })
    const take = store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', id)!
    const { quote } = JSON.parse(take.payload) as PayloadOf<typeof generateMediaAction.type>
    const costCents = quote.estimatedCostCents
    if (policyOf(store, run.workspace_id).mode === 'per_generation')
      return { status: 'It waits for the founder’s yes.', id, costCents }
    const reason = beyondAllowance(store, run, take)
    if (reason) return { status: `It waits for the founder. ${reason}`, id, costCents }
    const [own, ...others] = generationsOf(store, run.workspace_id, { runId: run.id })
    // Asked for again because its answer or its allowance came late: nobody would say yes before it is paid twice.
    const same = others.find(other => isUnderWay(other) && isDeepStrictEqual(other.request, own!.request))
    if (same)
      throw new Refusal(
        'CONFLICT',
        `This very take is being made already (proposal ${same.id}): you are told when it is there. To have another version made as well, word its prompt differently.`,
      )
    // Handed out by the clock, once this call and its approval are on disk.
    approveWithin(services, accountId, run, take)
    return { status: 'It is being made, within the allowance.', id, costCents }
  },
})
