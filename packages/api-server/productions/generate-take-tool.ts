import { GENERATION_MODES, type generateMediaAction, type PayloadOf } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { proposeGeneration } from '../creative/propose-generation.ts'
import { policyOf } from '../creative/spending.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound } from '../refusal.ts'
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
    mode: z.enum(GENERATION_MODES).default('text-to-video'),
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
    const place = { workspaceId: run.workspace_id, missionId: run.id }
    dropWaitingTake(store, touch, run.workspace_id, { projectId, sceneId })
    const { id } = proposeGeneration(services, touch, place, {
      ...asked,
      title: `${document.title} — ${scene.title}`.slice(0, 160),
      resolution: '720p',
      aspectRatio: document.aspectRatio,
      studioProjectId: projectId,
      studioSceneId: sceneId,
    })
    if (policyOf(store, run.workspace_id).mode === 'per_generation')
      return { status: 'It waits for the founder’s yes.', id }
    const take = store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', id)!
    const reason = beyondAllowance(store, run, take)
    if (reason) return { status: `It waits for the founder. ${reason}`, id }
    // Handed out by the clock, once this call and its approval are on disk.
    approveWithin(services, accountId, run, take)
    const { quote } = JSON.parse(take.payload) as PayloadOf<typeof generateMediaAction.type>
    return { status: 'It is being made, within the allowance.', id, costCents: quote.estimatedCostCents }
  },
})
