import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { startOptions, text } from '../engine-input.ts'
import { chooseModel } from '../engine-models.ts'
import { requireMedia } from '../media/attached.ts'
import { once } from '../store/once.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { speak } from '../turns/speak.ts'
import type { Surface } from './records.ts'

const startInput = z.object({
  objective: text,
  surface: z.literal('growth').optional(),
  /** The same request sent again starts no second initiative. */
  discussionRequestId: z.string().max(200).optional(),
  ...startOptions,
})

export const startMission = inWorkspace.input(startInput).mutation(({ ctx, input }) =>
  ctx.store.write(touch =>
    once(ctx.store, ctx.workspace.id, 'startMission', input.discussionRequestId, () => {
      requireMedia(ctx.store, ctx.workspace.id, input.mediaIds)
      return { sessionId: openMission(ctx.store, touch, ctx.workspace.id, ctx.account.id, input) }
    }),
  ),
)

interface NewMission extends Omit<z.infer<typeof startInput>, 'surface'> {
  surface?: Surface
  title?: string
}

/** Saves the conversation and lets its first turn begin with the objective. */
export function openMission(
  store: Store,
  touch: Touch,
  workspaceId: string,
  userId: string | null,
  mission: NewMission,
): string {
  const id = randomUUID()
  const at = store.now().toISOString()
  store.insert('conversations', {
    id,
    workspace_id: workspaceId,
    kind: 'mission',
    surface: mission.surface,
    title: mission.title,
    objective: mission.objective,
    ...chooseModel(mission.engine, mission.model),
    effort: mission.effort ?? null,
    working_directory: mission.workingDirectory || null,
    created_at: at,
    updated_at: at,
  })
  speak(store, touch, id, { userId, content: mission.objective, mediaIds: mission.mediaIds })
  return id
}
