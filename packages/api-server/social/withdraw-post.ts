import type { Services } from '../context.ts'
import { withdraw } from '../decisions/execution.ts'
import { happened } from '../happenings/happening.ts'
import type { Sent } from '../integrations/zernio/ask-zernio.ts'
import { withdrawPost } from '../integrations/zernio/posts.ts'
import { Refusal } from '../refusal.ts'
import { changeDeliveries, executionOfPost, findPost, postRecord } from './post.ts'
import { requirePublishing } from './publishing.ts'

/** Takes a scheduled post from its networks, or refuses while it may still go out. Its agent hears `why`. */
export async function withdrawScheduled(
  services: Services,
  workspaceId: string,
  postId: string,
  why?: string,
) {
  const { store } = services
  const seen = findPost(store, workspaceId, postId)
  const post = postRecord(store, seen)
  if (post.status !== 'scheduled') throw new Refusal('CONFLICT', 'This post can’t be cancelled any more.')
  const { network_post_id: id } = seen
  const accountIds = post.destinations.map(one => one.accountId)
  // Those of the sample company stand nowhere else.
  const sent: Sent = id
    ? await withdrawPost(requirePublishing(services, workspaceId).access, { id, accountIds })
    : { state: 'done' }
  if (sent.state === 'unconfirmed')
    throw new Refusal(
      'BAD_REQUEST',
      'Zernio did not confirm it, and the post may still go out. Look there, or try again.',
    )
  store.write(touch => {
    if (sent.state === 'refused') {
      // It may have gone out in this very moment.
      store.run('UPDATE social_posts SET look_at = ? WHERE id = ?', store.now().toISOString(), postId)
      return
    }
    changeDeliveries(store, touch, postId, () => ({ status: 'cancelled' }))
    store.run('UPDATE social_posts SET look_at = NULL WHERE id = ?', postId)
    withdraw(store, touch, executionOfPost(store, seen)!.id, why)
    // Their own may have taken the place of a program's.
    if (post.reason === null)
      happened(store, touch, 'post', 'rejected', { id: postId, workspace_id: workspaceId })
  })
  if (sent.state === 'refused') throw new Refusal('CONFLICT', sent.reason)
}
