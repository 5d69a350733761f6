import { z } from 'zod'
import { mediaIds, text } from '../engine-input.ts'
import { requireMedia } from '../media/attached.ts'
import { Refusal } from '../refusal.ts'
import { requireSameDevice } from '../runner/same-device.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inConversation } from '../trpc.ts'
import { speak } from '../turns/speak.ts'
import { takeBack } from './queue.ts'
import { reopen } from './reopen.ts'

/** Speaks to any conversation; a new message reopens a closed initiative and a Build that ended. */
export const steerMission = inConversation
  .input(z.object({ content: text, mediaIds, requestId }))
  .mutation(({ ctx, input }): void => {
    const { store, account, conversation } = ctx
    store.write(touch =>
      once(store, conversation.workspace_id, 'steerMission', input, () => {
        requireSameDevice(ctx, account.id, conversation)
        requireMedia(store, conversation.workspace_id, input.mediaIds)
        reopen(store, touch, conversation)
        const { content, mediaIds } = input
        speak(store, touch, conversation.id, { userId: account.id, content, mediaIds })
      }),
    )
  })

export const withdrawMissionMessage = inConversation
  .input(z.object({ messageId: idOf('messages') }))
  .mutation(({ ctx: { store, conversation }, input }): void =>
    store.write(touch => {
      if (!takeBack(store, touch, conversation, [input.messageId]))
        throw new Refusal('CONFLICT', 'The agent has already taken this message.')
    }),
  )
