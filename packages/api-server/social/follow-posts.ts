// Asks the publishing service what became of posts: while they are on their way, where an answer got lost, and a day
// and a week later for their numbers.
import { actionTitle, publishPostAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { settle, tellFounder, withdraw } from '../decisions/execution.ts'
import { tellConversation } from '../decisions/tell-conversation.ts'
import { happened } from '../happenings/happening.ts'
import { findPost as findOnNetworks, lookFor, type NetworkPost } from '../integrations/zernio/posts.ts'
import { lookOften } from '../look-often.ts'
import { notify } from '../notifications/notify.ts'
import { Refusal } from '../refusal.ts'
import { fromNow } from '../store/from-now.ts'
import { noteNetworkPost, summaryOf } from './network-post.ts'
import { isOutOfSight, loseSight } from './out-of-sight.ts'
import {
  actionOfPost,
  askAtOf,
  changeDeliveries,
  deliveriesOf,
  executionOfPost,
  findPost,
  isFollowed,
  isOpen,
  type PostPayload,
  type PostRow,
  postRecord,
} from './post.ts'
import { type OpenPublishing, requirePublishing } from './publishing.ts'
import { NUMBERS_AGAIN_MS, readNumbers } from './read-numbers.ts'

export const keepPostsCurrent = (services: Services) =>
  lookOften({ everySeconds: 5, name: 'social' }, () => followPosts(services))

export async function followPosts(services: Services) {
  const { store } = services
  const due = store.all<PostRow>(
    'SELECT * FROM social_posts WHERE look_at <= ? ORDER BY look_at LIMIT 20',
    store.now().toISOString(),
  )
  await Promise.all(
    due.map(async row => {
      await follow(services, row).catch(cause => {
        // Not connected, or not reached: there is nothing wrong with the post.
        if (!(cause instanceof Refusal)) console.error('[social]', cause)
        if (isOutOfSight(store, row, cause)) return loseSight(services, row, cause)
        const waitsForNumbers = row.network_post_id && !deliveriesOf(row).some(isFollowed)
        lookAgain(services, row, waitsForNumbers ? NUMBERS_AGAIN_MS : HOLD_OFF_MS)
      })
      askFounder(services, row)
    }),
  )
}

/** Once a post that wasn't found must stand there, if it stands anywhere. */
function askFounder(services: Services, { id, workspace_id }: PostRow) {
  const { store } = services
  const row = findPost(store, workspace_id, id)
  const { unconfirmedExecutionId: executionId } = postRecord(store, row)
  if (!executionId || store.get('SELECT 1 FROM notifications WHERE waits_for = ?', executionId)) return
  store.write(touch => {
    tellFounder(services, touch, executionId)
    touch({ workspaceId: workspace_id, entity: 'social', id })
  })
}

const HOLD_OFF_MS = 60_000

const lookAgain = ({ store }: Services, { id }: PostRow, ms: number | null) =>
  store.write(() =>
    store.run(
      'UPDATE social_posts SET look_at = ? WHERE id = ?',
      ms === null ? null : fromNow(store, ms),
      id,
    ),
  )

async function follow(services: Services, row: PostRow) {
  const payload = JSON.parse(actionOfPost(services.store, row).payload) as PostPayload
  const publishing = requirePublishing(services, row.workspace_id)
  if (!row.network_post_id) return search(services, row, payload, publishing)
  if (deliveriesOf(row).some(isFollowed)) {
    const found = await lookFor(publishing.access, {
      id: row.network_post_id,
      accountIds: payload.intent.destinations.map(({ accountId }) => accountId),
    })
    if (found === 'unknown') throw new Refusal('NOT_FOUND', 'Zernio knows nothing of this post to your key.')
    return found === 'gone' ? noteGone(services, row) : note(services, row, payload, found)
  }
  await readNumbers(services, row, publishing.access)
}

/** The founder deleted it at the publishing service itself. */
const noteGone = ({ store }: Services, row: PostRow) =>
  store.write(touch => {
    const error = 'It was deleted at Zernio.'
    const execution = deliveriesOf(row).every(isOpen) && executionOfPost(store, row)
    if (execution) withdraw(store, touch, execution.id, error)
    changeDeliveries(store, touch, row.id, delivery =>
      isOpen(delivery) ? { status: 'cancelled', error } : undefined,
    )
    store.run('UPDATE social_posts SET look_at = NULL WHERE id = ?', row.id)
    // Their own may have taken the place of a program's.
    if (execution && postRecord(store, row).reason === null) happened(store, touch, 'post', 'rejected', row)
  })

const SEARCH_MS = 24 * 60 * 60 * 1000

/**
 * Where an answer got lost. Also after the founder said what they found: it brings the link and the numbers of what is
 * there, and corrects who looked too early.
 */
async function search(services: Services, row: PostRow, payload: PostPayload, { access }: OpenPublishing) {
  const { store } = services
  const execution = executionOfPost(store, row)
  if (!execution) return lookAgain(services, row, null)
  const found = await findOnNetworks(access, { reference: row.id, since: row.created_at })
  if (found) return note(services, row, payload, found)
  const now = store.now().getTime()
  const untilAsked = Date.parse(askAtOf(payload.intent, execution)) - now
  if (untilAsked < -SEARCH_MS) return lookAgain(services, row, null)
  // Less and less often, but surely when the founder is to be asked.
  const wait = Math.max(HOLD_OFF_MS, (now - Date.parse(execution.updated_at)) / 10)
  lookAgain(services, row, untilAsked > 0 ? Math.min(wait, untilAsked) : wait)
}

function note(services: Services, row: PostRow, payload: PostPayload, found: NetworkPost) {
  const { store } = services
  store.write(touch => {
    const before = deliveriesOf(findPost(store, row.workspace_id, row.id))
    noteNetworkPost(store, touch, row, payload, found)
    const execution = executionOfPost(store, row)
    if (execution?.state === 'unconfirmed')
      settle(
        services,
        touch,
        execution.id,
        { state: 'succeeded', summary: 'The networks have it.' },
        'source',
      )
    const after = deliveriesOf(findPost(store, row.workspace_id, row.id))
    const isNews = after.some(({ status }, at) => status !== before[at]!.status)
    if (!isNews || after.some(isOpen)) return
    // The last network answered.
    const action = actionOfPost(store, row)
    const { hasFailed, summary } = summaryOf(payload, after)
    store.run(
      'UPDATE actions SET status = ?, result_summary = ? WHERE id = ?',
      hasFailed ? 'Failed' : 'Executed',
      summary,
      action.id,
    )
    const what = hasFailed ? 'Not all published' : 'Published'
    tellConversation(store, touch, action, {
      what,
      // Whoever proposes it anew has it published twice.
      text: hasFailed ? `${summary} It can be published there again under Growth.` : summary,
      agent: hasFailed ? 'goes on' : 'hears later',
    })
    if (hasFailed)
      notify(store, touch, row.workspace_id, {
        kind: 'run_failed',
        title: `${what}: ${actionTitle(publishPostAction.type, payload, null)}`,
        body: summary,
        route: `/growth/posts/${row.id}`,
      })
  })
}
