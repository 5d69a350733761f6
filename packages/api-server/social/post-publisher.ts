// Hands an approved post to the service that publishes it, once, also where an answer gets lost. Its networks are
// followed from then on.
import { type PostIntent, publishPostAction } from '@quorvane/operating-contracts'
import { type Approved, type Dispatched, executor, type Settlement } from '../decisions/executor.ts'
import { happened } from '../happenings/happening.ts'
import { uploadFile } from '../integrations/zernio/media.ts'
import {
  checkPost,
  findPost as findOnNetworks,
  handOverPost,
  type NetworkPost,
  type PostOrder,
  readPost,
  retryPost,
} from '../integrations/zernio/posts.ts'
import { storedFiles } from '../media/stored-files.ts'
import { Refusal } from '../refusal.ts'
import { fromNow } from '../store/from-now.ts'
import { noteNetworkPost, summaryOf } from './network-post.ts'
import {
  changeDeliveries,
  type Delivery,
  deliveriesOf,
  dueAtOf,
  findPost,
  isMissing,
  isOpen,
  isTooLate,
  type PostPayload,
} from './post.ts'
import { type OpenPublishing, requirePublishing, requireSwitchedOn } from './publishing.ts'

/** A post that is later than this may no longer say what was meant. */
const LATE_MS = 60 * 60 * 1000
/** A time just ahead is answered at once; "now" would be answered when all networks are done. */
const AHEAD_MS = 60 * 1000

export const postPublisher = executor(publishPostAction, {
  asksLater: true,
  again: 'It can be published again under Growth.',
  place: ({ postId }) => `/growth/posts/${postId}`,

  check({ services, action }, payload) {
    requireSwitchedOn(requirePublishing(services, action.workspace_id), payload.intent.destinations)
    if (isTooLate(services.store, payload.intent))
      throw new Refusal(
        'CONFLICT',
        'The time of this post has passed. Cancel it, and propose it with a new time.',
      )
  },

  declined({ services: { store }, touch, action }) {
    const { postId: id } = JSON.parse(action.payload) as PostPayload
    happened(store, touch, 'post', 'rejected', { id, workspace_id: action.workspace_id })
  },

  async outside(approved, payload) {
    try {
      return await publish(approved, payload)
    } catch (cause) {
      // No network was asked for these.
      if (cause instanceof Refusal) fail(approved, payload, 'pending', cause.message)
      const known = cause instanceof Refusal ? null : onRecord(approved)
      if (!known) throw cause
      console.error('[social]', cause)
      return known
    }
  },

  known: onRecord,

  settled({ services: { store }, touch, action }, { postId }, state) {
    changeDeliveries(store, touch, postId, ({ status }) => {
      if (status === 'pending' && state !== 'succeeded')
        return { status: 'failed', error: 'It was not sent.' }
      if (state === 'unconfirmed') return status === 'submitting' ? { status: 'uncertain' } : undefined
      return status === 'uncertain' ? foundOut(state === 'succeeded') : undefined
    })
    // The service may know of it although its answer got lost.
    if (state === 'unconfirmed')
      store.run('UPDATE social_posts SET look_at = ? WHERE id = ?', fromNow(store, AHEAD_MS), postId)
    if (state === 'succeeded')
      happened(store, touch, 'post', 'wanted', { id: postId, workspace_id: action.workspace_id })
  },
})

/** What came of a try that broke off. Only while an account is being sent to does nobody know. */
function onRecord({ services: { store }, action }: Approved): Settlement | null {
  const payload = JSON.parse(action.payload) as PostPayload
  const deliveries = deliveriesOf(findPost(store, action.workspace_id, payload.postId))
  if (deliveries.some(({ status }) => status === 'submitting')) return null
  return deliveries.some(({ status }) => status === 'pending')
    ? { state: 'failed', summary: 'Quorvane was interrupted before this post was sent.' }
    : settlementOf(payload, deliveries)
}

/** What the founder found on an account whose answer got lost. */
export const foundOut = (published: boolean): Partial<Delivery> =>
  published
    ? { status: 'published', error: null }
    : { status: 'failed', error: 'You found that it was not published.' }

type Change = (delivery: Delivery) => Partial<Delivery> | undefined
const change = ({ services: { store } }: Approved, { postId }: PostPayload, how: Change) =>
  store.write(touch => changeDeliveries(store, touch, postId, how))

function fail(
  approved: Approved,
  payload: PostPayload,
  those: Delivery['status'],
  reason: string,
): Settlement {
  change(approved, payload, ({ status }) =>
    status === those ? { status: 'failed', error: reason } : undefined,
  )
  return { state: 'failed', summary: reason }
}

async function publish(approved: Dispatched, payload: PostPayload): Promise<Settlement> {
  const { services, action, executionId } = approved
  const { store } = services
  const publishing = requirePublishing(services, action.workspace_id)
  const row = findPost(store, action.workspace_id, payload.postId)
  const pending = deliveriesOf(row).filter(({ status }) => status === 'pending')
  requireSameAccounts(publishing, payload, pending)
  requireSwitchedOn(publishing, pending)
  if (row.network_post_id) return publishAgain(approved, payload, publishing, row.network_post_id)
  const isFirst = !store.get(
    'SELECT 1 FROM executions WHERE action_id = ? AND id <> ?',
    action.id,
    executionId,
  )
  const made = isFirst
    ? null
    : await findOnNetworks(publishing.access, { reference: row.id, since: row.created_at })
  if (made) return goOnWith(approved, payload, publishing, made)

  const execution = store.get<{ created_at: string }>(
    'SELECT created_at FROM executions WHERE id = ?',
    executionId,
  )!
  const dueAt = dueAtOf(payload.intent)
  const meant = [execution.created_at, dueAt ?? ''].sort().at(-1)!
  if (store.now().getTime() - Date.parse(meant) > LATE_MS) {
    change(approved, payload, () => ({ status: 'expired' }))
    throw new Refusal('CONFLICT', 'Quorvane was not running when this post was due, so it was not published.')
  }
  const { access } = publishing
  const files = storedFiles(
    store,
    action.workspace_id,
    payload.intent.media.map(({ mediaId }) => mediaId),
  )
  const order = orderOf(payload, pending)
  const [objection] = await checkPost(access, order)
  if (objection) throw new Refusal('BAD_REQUEST', objection.message)
  const urls: string[] = []
  for (const { path, title, mimeType } of files)
    urls.push(await uploadFile(access, { path, name: title, type: mimeType }))
  // Before it is sent: whoever finds it so after a crash must not send it again.
  change(approved, payload, ({ status }) =>
    status === 'pending' ? { status: 'submitting', error: null } : undefined,
  )
  const soon = fromNow(store, AHEAD_MS)
  const sent = await approved.tryWrite(() =>
    handOverPost(
      access,
      { ...order, media: order.media.map((one, at) => ({ ...one, url: urls[at]! })) },
      { reference: payload.postId, at: dueAt && dueAt > soon ? dueAt : soon },
    ),
  )
  if (sent.state === 'refused') return fail(approved, payload, 'submitting', sent.reason)
  if (sent.state === 'unconfirmed')
    return {
      state: 'unconfirmed',
      summary:
        'No answer came, so it may or may not be published. Quorvane keeps looking, and asks you if it finds nothing.',
    }
  return noted(approved, payload, sent.post)
}

/** An earlier try arrived although its answer got lost: that post is gone on with, and never made again. */
function goOnWith(
  approved: Dispatched,
  payload: PostPayload,
  publishing: OpenPublishing,
  made: NetworkPost,
): Settlement | Promise<Settlement> {
  const settlement = noted(approved, payload, made)
  return settlement.state === 'failed' ? publishAgain(approved, payload, publishing, made.id) : settlement
}

/** The service has the post already, and goes on where a network refused it. */
async function publishAgain(
  approved: Dispatched,
  payload: PostPayload,
  { access }: OpenPublishing,
  networkPostId: string,
): Promise<Settlement> {
  const { store } = approved.services
  change(approved, payload, delivery =>
    delivery.status === 'pending' || isMissing(delivery) ? { status: 'submitting', error: null } : undefined,
  )
  const sent = await approved.tryWrite(() => retryPost(access, networkPostId))
  if (sent.state === 'done') return noted(approved, payload, sent.post)
  if (sent.state === 'refused') {
    // It is refused too while an earlier try, whose answer got lost, is under way.
    const post = await readPost(access, networkPostId).catch(() => null)
    if (!post || post.destinations.some(isMissing)) return fail(approved, payload, 'submitting', sent.reason)
    return noted(approved, payload, post)
  }
  // The post itself tells what came of it, a little later.
  store.write(touch => {
    changeDeliveries(store, touch, payload.postId, ({ status }) =>
      status === 'submitting' ? { status: 'submitted' } : undefined,
    )
    store.run('UPDATE social_posts SET look_at = ? WHERE id = ?', fromNow(store, AHEAD_MS), payload.postId)
  })
  return { state: 'succeeded', summary: 'Zernio was asked to publish it again.' }
}

/** Keeps what the service tells of a post, which may be how it ended. */
function noted(
  { services: { store }, action }: Approved,
  payload: PostPayload,
  found: NetworkPost,
): Settlement {
  const row = findPost(store, action.workspace_id, payload.postId)
  store.write(touch => noteNetworkPost(store, touch, row, payload, found))
  return settlementOf(payload, deliveriesOf(findPost(store, action.workspace_id, payload.postId)))
}

function settlementOf(payload: PostPayload, deliveries: Delivery[]): Settlement {
  if (deliveries.some(({ status }) => status === 'scheduled'))
    return { state: 'succeeded', summary: 'Scheduled at its networks.' }
  if (deliveries.some(isOpen)) return { state: 'succeeded', summary: 'On its way to its networks.' }
  const { hasFailed, summary } = summaryOf(payload, deliveries)
  return { state: hasFailed ? 'failed' : 'succeeded', summary }
}

type Accounts = readonly { accountId: string }[]

const destinationsAmong = ({ destinations }: PostIntent, to: Accounts) =>
  destinations.filter(({ accountId }) => to.some(one => one.accountId === accountId))

/** Another profile may stand at the connection by now. Accounts are known by their ids: names change. */
function requireSameAccounts({ accounts }: OpenPublishing, payload: PostPayload, to: Accounts) {
  for (const { accountId, platform } of destinationsAmong(payload.intent, to))
    if (!accounts.some(one => one.id === accountId && one.platform === platform))
      throw new Refusal(
        'CONFLICT',
        `${payload.labels[accountId]} is no longer among your accounts. Propose the post anew.`,
      )
}

export const orderOf = (
  { intent }: Pick<PostPayload, 'intent'>,
  to: Accounts = intent.destinations,
): PostOrder => ({
  text: intent.text,
  media: intent.media.map(({ kind }) => ({ kind, url: PLACE_OF[kind] })),
  destinations: destinationsAmong(intent, to).map(one => ({ ...one, caption: one.caption ?? '' })),
})

/** Checks look at kinds alone; files are uploaded only once they are to be published. */
const PLACE_OF = { image: 'https://example.com/image.jpg', video: 'https://example.com/video.mp4' }
