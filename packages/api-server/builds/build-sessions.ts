import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { changeConversation } from '../conversations/conversation-options.ts'
import { knownUntil } from '../conversations/known-until.ts'
import { effort, model, startOptions, text } from '../engine-input.ts'
import { chooseModel } from '../engine-models.ts'
import { requireMedia } from '../media/attached.ts'
import { notFound, Refusal } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inConversation, inWorkspace } from '../trpc.ts'
import { lockedTask } from '../work/plan.ts'
import { rememberWorkingDirectory } from '../workspaces/working-directories.ts'
import { beginFreeBuilds } from './begin-free-builds.ts'
import { buildRecord, listBuilds } from './build-record.ts'
import { openBuildOf, reopenBuild } from './one-at-a-time.ts'
import { buildById, settleBuild } from './own-record.ts'
import { startBuild } from './start-build.ts'

export const listBuildSessions = inWorkspace
  .input(z.object({ completed: z.boolean().default(false) }))
  .query(({ ctx, input }) => listBuilds(ctx.store, ctx.workspace.id, input.completed))

/** For Builds alone; the other conversations are read by `getMission`. */
const inBuild = inConversation.use(({ ctx, next }) => {
  if (ctx.conversation.kind !== 'build') throw notFound('Build')
  return next()
})

export const getBuildSession = inBuild
  .input(knownUntil)
  .query(({ ctx, input }) => buildRecord(ctx.store, ctx.conversation, input.knownUntil))

export const startBuildSession = inWorkspace
  .input(
    z.object({
      objective: text,
      missionId: idOf('conversations').optional(),
      taskId: idOf('work_items').optional(),
      requestId,
      ...startOptions,
    }),
  )
  .mutation(({ ctx, input }): { sessionId: string } => {
    const { store, account, workspace } = ctx
    const { missionId, taskId, requestId: _, ...options } = input
    const initiative = missionId ? findConversationIn(store, workspace, missionId) : null
    if (!initiative !== !taskId)
      throw new Refusal('BAD_REQUEST', 'Name the initiative together with its task.')
    return store.write(touch =>
      once(store, workspace.id, 'startBuildSession', input, () => {
        requireMedia(store, workspace.id, input.mediaIds)
        if (input.workingDirectory)
          rememberWorkingDirectory(store, touch, workspace.id, input.workingDirectory)
        const task = initiative && lockedTask(store, initiative.id, taskId!)
        // "Start build" leads to the one that the task has.
        const open = taskId && openBuildOf(store, taskId)
        if (open) return { sessionId: open }
        const sessionId = startBuild(ctx, touch, {
          ...options,
          workspaceId: workspace.id,
          accountId: account.id,
          title: task?.title ?? null,
          initiative,
          taskId: taskId ?? null,
        })
        return { sessionId }
      }),
    )
  })

export const updateBuildSession = inBuild
  .input(z.object({ completed: z.boolean().optional(), model: model.optional(), effort: effort.nullish() }))
  .mutation(({ ctx: { store, conversation }, input }): void => {
    store.write(touch => {
      const isAccepted = !!buildById(store, conversation.id).completed_at
      if (input.completed && !isAccepted) settleBuild(store, touch, conversation, 'accepted')
      else if (input.completed === false) {
        reopenBuild(store, touch, conversation)
        // It may have been cancelled before it ever began.
        beginFreeBuilds(store, touch, conversation.workspace_id)
      }
      changeConversation(store, conversation, {
        ...(input.model && { model: chooseModel(conversation.engine, input.model).model }),
        ...(input.effort !== undefined && { effort: input.effort }),
      })
    })
  })
