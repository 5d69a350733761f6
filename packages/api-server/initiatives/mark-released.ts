import { z } from 'zod'
import { findConversation } from '../conversations/conversation.ts'
import { Refusal } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import { signedIn } from '../trpc.ts'
import { tellAgent } from '../turns/tell-agent.ts'

/** The founder put the result in people's hands; from here on the agent watches what comes of it. */
export const markInitiativeReleased = signedIn
  .input(z.object({ missionId: idOf('conversations') }))
  .mutation(({ ctx: { store, account }, input }): void =>
    store.write(touch => {
      const initiative = findConversation(store, account.id, input.missionId)
      if (initiative.stage !== 'Verifying')
        throw new Refusal('CONFLICT', 'This initiative is not waiting for its release.')
      store.run(`UPDATE conversations SET stage = 'RollingOut' WHERE id = ?`, initiative.id)
      tellAgent(store, touch, initiative.id, { what: 'Marked released' })
    }),
  )
