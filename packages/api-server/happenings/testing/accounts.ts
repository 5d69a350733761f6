import { publishPostAction, runAdAction } from '@quorvane/operating-contracts'
import { expect } from 'vitest'
import type { adFollower } from '../../ads/follower.ts'
import { propose } from '../../decisions/propose.ts'
import type { socialFollower } from '../../social/follower.ts'
import type { Touch } from '../../store/store.ts'
import { happened } from '../happening.ts'
import type { CasesOf, Stage } from './stage.ts'

/** Of the account "li", once a proposal for it waits. */
async function renamed(stage: Stage, proposeFor: (touch: Touch) => unknown) {
  const { store } = stage.services
  store.write(proposeFor)
  const before = await stage.waiting()
  const thing = { id: 'li', workspace_id: stage.workspace.id, label: 'Havn AB' }
  store.write(touch => happened(store, touch, 'account', 'renamed', thing))
  const [after] = await stage.waiting()
  // Whoever still reads the old name approves nothing by it.
  expect(after!.actionHash).not.toBe(before[0]!.actionHash)
  return after!.payload
}
const placeOf = ({ workspace }: Stage) => ({ workspaceId: workspace.id, missionId: null })

export const socialCases: CasesOf<typeof socialFollower> = {
  account: {
    async renamed(stage) {
      const settings = { accountId: 'li', platform: 'linkedin', caption: 'Ahoy!', settings: {} }
      const payload = await renamed(stage, touch =>
        propose(stage.services, touch, placeOf(stage), publishPostAction, {
          postId: 'post',
          connectionId: 'zernio',
          reason: null,
          labels: { li: 'Havn', x: '@havn' },
          intent: { text: 'Ahoy!', media: [], destinations: [settings], time: { kind: 'on_approval' } },
        }),
      )
      expect(payload).toMatchObject({ labels: { li: 'Havn AB', x: '@havn' } })
    },
  },
}

export const adCases: CasesOf<typeof adFollower> = {
  account: {
    async renamed(stage) {
      const payload = await renamed(stage, touch =>
        propose(stage.services, touch, placeOf(stage), runAdAction, {
          adId: 'ad',
          labels: {
            name: 'Berths',
            creative: null,
            account: 'Havn',
            adAccount: 'Havn card',
            platform: 'linkedin',
          },
          ad: null,
          currency: 'EUR',
          maxSpendCents: 1000,
          reason: null,
          intent: {
            op: 'boost',
            accountId: 'li',
            adAccountId: 'card',
            postId: 'post',
            goal: 'traffic',
            dailyBudgetCents: 1000,
            endsAt: '2999-01-01T00:00:00.000Z',
            audience: { kind: 'reach', countries: ['SE'], ageMin: 18, ageMax: 65 },
          },
        }),
      )
      expect(payload).toMatchObject({ labels: { account: 'Havn AB', adAccount: 'Havn card' } })
    },
  },
}
