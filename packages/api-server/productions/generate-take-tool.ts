import { GENERATION_MODES, generateMediaAction, type PayloadOf } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { proposeGeneration } from '../creative/propose-generation.ts'
import { policyOf } from '../creative/spending.ts'
import type { ActionRow } from '../decisions/action-row.ts'
import { decide } from '../decisions/decide-action.ts'
import { replace } from '../decisions/propose.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { notFound } from '../refusal.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { beyondAllowance } from './allowance.ts'
import { candidatesOf } from './candidates.ts'
import { type CreativeRunRow, runById } from './run.ts'

/** Another request for a scene takes the place of the one that still waits: both would be paid. */
function supersedeTake(
  store: Store,
  touch: Touch,
  run: CreativeRunRow,
  { projectId, sceneId }: { projectId: string; sceneId: string },
) {
  const older = store.all<{ id: string; mission_id: string }>(
    `SELECT id, mission_id FROM actions WHERE mission_id = ? AND type = ? AND status = 'Pending'
       AND json_extract(payload, '$.request.studioProjectId') = ?
       AND json_extract(payload, '$.request.studioSceneId') = ?`,
    run.id,
    generateMediaAction.type,
    projectId,
    sceneId,
  )
  replace(store, touch, run.workspace_id, older)
}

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
    supersedeTake(store, touch, run, { projectId, sceneId })
    const { id, actionHash } = proposeGeneration(services, touch, place, {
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
    decide(services, accountId, { actionId: id, decision: 'approve', expectedActionHash: actionHash })
    const { quote } = JSON.parse(take.payload) as PayloadOf<typeof generateMediaAction.type>
    return { status: 'It is being made, within the allowance.', id, costCents: quote.estimatedCostCents }
  },
})
