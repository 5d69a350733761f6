import { notify } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { type Ad, findAd } from './ad.ts'

const REJECTED = ['rejected', 'error']

interface Turn {
  status: string
  lastError: string | null
  /** It was on, against what the founder approved. */
  ranOn: boolean
}

/** What becomes of an ad without a press of the founder's, once each time: nobody looks at its row all day. */
export function tellOfTurn(store: Store, touch: Touch, ad: Ad, { status, lastError, ranOn }: Turn) {
  const { id, name, status: before, workspace_id } = ad
  // Another look at the same time told it already.
  if (findAd(store, workspace_id, id).status !== before) return
  const tell = (kind: 'run_failed' | 'run_stopped', title: string, waitsFor?: string) => {
    const body = lastError ?? 'The network says no more about it.'
    notify(store, touch, workspace_id, {
      kind,
      title: `“${name}” ${title}`,
      body,
      route: '/growth?tab=ads',
      waitsFor,
    })
  }
  const wasStuck = before === 'mismatch'
  if (status === 'mismatch') {
    if (!wasStuck) tell('run_failed', 'can’t be paused', id)
  } else if (ranOn) {
    // A network may go on showing it as running for a while.
    if (before !== 'paused' || ad.lastError !== lastError) tell('run_stopped', 'was paused')
  } else if (REJECTED.includes(status) && ![...REJECTED, 'failed'].includes(before))
    tell('run_failed', 'was rejected by its network')
  else if (wasStuck && status !== 'active') tell('run_stopped', 'no longer runs')
}
