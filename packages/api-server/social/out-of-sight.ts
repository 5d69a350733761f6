// Posts whose networks can't be asked any more once their time has come: the service is disconnected, or knows them no
// longer. Only the founder can see whether they are there. Found again, they are what their networks tell.
import type { Services } from '../context.ts'
import { loseTrack } from '../decisions/execution.ts'
import { Refusal } from '../refusal.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import {
  actionOfPost,
  askAtOf,
  changeDeliveries,
  deliveriesOf,
  executionOfPost,
  isOpen,
  type PostPayload,
  type PostRow,
} from './post.ts'

const HOUR_MS = 60 * 60_000

/** Whether to go on asking by itself alone is to keep from the founder that nobody knows. */
export function isOutOfSight(store: Store, row: PostRow, cause: unknown): boolean {
  const execution = executionOfPost(store, row)
  if (!row.network_post_id || execution?.state !== 'succeeded' || !deliveriesOf(row).some(isOpen))
    return false
  const { intent } = JSON.parse(actionOfPost(store, row).payload) as PostPayload
  const due = [askAtOf(intent, execution), row.due_at ?? ''].sort().at(-1)!
  const isShutOut = cause instanceof Refusal && ['PRECONDITION_FAILED', 'NOT_FOUND'].includes(cause.code)
  // A device that was asleep is often not on line at once.
  return due < fromNow(store, -(isShutOut ? 1 : 24) * HOUR_MS) && row.look_at! > due
}

export const loseSight = (services: Services, row: PostRow, cause: unknown) =>
  services.store.write(touch => {
    const why = cause instanceof Refusal ? `${cause.message} ` : ''
    changeDeliveries(services.store, touch, row.id, delivery =>
      isOpen(delivery) ? { status: 'uncertain' } : undefined,
    )
    loseTrack(
      services,
      touch,
      row.action_id,
      `${why}So Quorvane can’t see whether it was published. Look at its networks.`,
    )
  })
