import { runAdAction } from '@quorvane/operating-contracts'
import { restate } from '../decisions/propose.ts'
import { waitingOf } from '../decisions/waiting.ts'
import type { Store, Touch } from '../store/store.ts'

interface Renamed {
  /** Which shows the ad, or pays for it. */
  kind: 'account' | 'adAccount'
  id: string
  name: string
}

/** The founder reads who shows an ad, and who pays for it, as they are called now. */
export function nameAnew(store: Store, touch: Touch, workspaceId: string, { kind, id, name }: Renamed) {
  for (const action of waitingOf(store, workspaceId, runAdAction)) {
    const { intent, labels } = action.payload
    if (!('accountId' in intent) || intent[`${kind}Id`] !== id || labels[kind] === name) continue
    restate(store, touch, action, { ...action.payload, labels: { ...labels, [kind]: name } })
  }
}
