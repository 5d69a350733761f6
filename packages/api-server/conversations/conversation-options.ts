// What the founder may change about a conversation between turns.
import { z } from 'zod'
import { effort, model } from '../engine-input.ts'
import { chooseModel, ENGINE_NAMES } from '../engine-models.ts'
import { happened } from '../happenings/happening.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { inConversation } from '../trpc.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import type { ConversationRow } from './conversation.ts'

type Changed = Partial<
  Pick<
    ConversationRow,
    | 'engine'
    | 'model'
    | 'effort'
    | 'device'
    | 'working_directory'
    | 'agent_session'
    | 'agent_session_device'
    | 'forgotten'
  >
>

export const changeConversation = (store: Store, conversation: ConversationRow, changed: Changed): void =>
  store.write(touch => {
    const isChoice = changed.model !== undefined
    for (const [column, value] of Object.entries({ ...changed, ...(isChoice && { tool_chosen: 1 }) }))
      store.run(`UPDATE conversations SET ${column} = ? WHERE id = ?`, value, conversation.id)
    touchConversation(store, touch, conversation)
  })

export const setInitiativeWorkingFolder = inConversation
  .input(z.object({ workingDirectory: z.string().trim().min(1).max(4096) }))
  .mutation(({ ctx: { store, conversation }, input: { workingDirectory } }): void =>
    store.write(touch => {
      changeConversation(store, conversation, { working_directory: workingDirectory })
      happened(store, touch, 'workingFolder', 'chosen', {
        ...conversation,
        before: conversation.working_directory,
        after: workingDirectory,
      })
    }),
  )

export const setMissionModel = inConversation.input(z.object({ model })).mutation(({ ctx, input }): void =>
  changeConversation(ctx.store, ctx.conversation, {
    model: chooseModel(ctx.conversation.engine, input.model).model,
  }),
)

export const setMissionEffort = inConversation
  .input(z.object({ effort: effort.nullish() }))
  .mutation(({ ctx, input }): void =>
    changeConversation(ctx.store, ctx.conversation, { effort: input.effort ?? null }),
  )

export const switchSessionDevice = inConversation
  .input(z.object({ device: z.enum(['cloud', 'desktop']) }))
  .mutation(({ ctx, input }): void => {
    const device = ctx.runners.deviceOf(ctx.account.id, { device: input.device, agent_session_device: null })
    if (device?.kind !== input.device)
      throw new Refusal(
        'PRECONDITION_FAILED',
        input.device === 'cloud'
          ? 'No cloud runner is connected to this server.'
          : `Open the Quorvane desktop app to go on with ${ENGINE_NAMES[ctx.conversation.engine]} there.`,
      )
    // The agent's own session lives on the device it was made on; the next turn starts a new one there.
    changeConversation(ctx.store, ctx.conversation, {
      device: input.device,
      agent_session: null,
      agent_session_device: null,
    })
  })
