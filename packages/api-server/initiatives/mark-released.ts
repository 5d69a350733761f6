import { z } from 'zod'
import { findConversation } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import { speak } from '../turns/speak.ts'

const TITLE = 'Marked released'

/** The founder put the result in people's hands; from here on the agent watches what comes of it. */
export const markInitiativeReleased = signedIn
  .input(z.object({ missionId: idOf('conversations') }))
  .mutation(({ ctx: { store, account }, input }): void =>
    store.write(touch => {
      const mission = findConversation(store, account.id, input.missionId)
      if (mission.stage !== 'Verifying')
        throw new Refusal('CONFLICT', 'This initiative is not waiting for its release.')
      store.run(`UPDATE conversations SET stage = 'RollingOut' WHERE id = ?`, mission.id)
      addEvent(store, mission, { type: 'approval', title: TITLE })
      speak(store, touch, mission.id, { userId: null, content: TITLE }, 'decision')
    }),
  )
