// What the founder approved of an ad, held against the ad as its network tells it.
import { runAdAction } from '@quorvane/operating-contracts'
import type { Settlement } from '../decisions/executor.ts'
import type { NetworkAd } from '../integrations/zernio/ads.ts'
import type { Store } from '../store/store.ts'
import type { AdPayload } from './ad-payload.ts'

/** What approved changes may be doing at this moment. */
export const changesUnderWay = (store: Store, workspaceId: string) =>
  store
    .all<{ payload: string }>(
      `SELECT payload FROM actions WHERE workspace_id = ? AND type = ? AND status = 'Approved'`,
      workspaceId,
      runAdAction.type,
    )
    .map(({ payload }) => JSON.parse(payload) as AdPayload)

/** What an ad spends a day once a change is made. */
export const approvedDailyCents = ({ intent, ad: seen }: AdPayload) =>
  'dailyBudgetCents' in intent ? intent.dailyBudgetCents : seen?.dailyBudgetCents

export const isOn = ({ status }: Pick<NetworkAd, 'status'>) => status.toLowerCase() === 'active'

export const hasHappened = ({ intent }: AdPayload, there: NetworkAd) =>
  intent.op === 'budget'
    ? there.dailyBudgetCents === intent.dailyBudgetCents
    : intent.op !== 'resume' || isOn(there)

const DONE = {
  launch: 'The ad is on its way.',
  boost: 'The post is being promoted.',
  budget: 'The budget was changed.',
  resume: 'The ad runs again.',
}

/** Of a change that reached the network; `there` is the ad afterwards, where it could be read. */
export const settlementOf = ({ intent }: AdPayload, there: NetworkAd | null): Settlement =>
  there?.status === 'rejected' || there?.status === 'error'
    ? { state: 'failed', summary: `The network rejected this ad. ${there.rejection ?? ''}`.trim() }
    : { state: 'succeeded', summary: DONE[intent.op] }
