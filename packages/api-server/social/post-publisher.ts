// Publishes an approved post, account by account, and notes each outcome as it comes: an account that has its post
// never gets it twice, whatever happens to the others.
import { platformNames, publishPostAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { type Approved, executor, type Settlement } from '../decisions/executor.ts'
import { askOnce } from '../integrations/tool-server/ask-once.ts'
import { addressOf } from '../integrations/tool-server/company-server.ts'
import { type ToolServer, withToolServer } from '../integrations/tool-server/connect.ts'
import { type SocialTools, socialToolsOf } from '../integrations/tool-server/social-tools.ts'
import { Refusal } from '../refusal.ts'
import { handOverMedia } from './hand-over-media.ts'
import { changeDeliveries, type Delivery, deliveriesOf, dueAtOf, findPost, type PostPayload } from './post.ts'
import { requirePublishing } from './social-accounts.ts'

const replySchema = z.object({
  status: z.enum(['applied', 'already_applied', 'rejected']),
  message: z.string().max(2000).optional(),
  /** Where the post stands now. */
  url: z
    .url({ protocol: /^https?$/ })
    .max(2000)
    .optional()
    .catch(undefined),
})

/** A post that is later than this may no longer say what was meant. */
const LATE_MS = 60 * 60 * 1000

export const postPublisher = executor(publishPostAction, {
  place: ({ postId }) => `/growth/posts/${postId}`,

  check({ services: { store }, action }, { connectionId, intent }) {
    requirePublishing(store, action.workspace_id, connectionId)
    const dueAt = dueAtOf(intent)
    if (dueAt && dueAt <= store.now().toISOString())
      throw new Refusal(
        'CONFLICT',
        'The time of this post has passed. Cancel it, and propose it with a new time.',
      )
  },

  dueAt: ({ intent }) => dueAtOf(intent),

  async outside(approved, payload) {
    try {
      return await publish(approved, payload)
    } catch (cause) {
      // Nothing was asked of any network.
      if (cause instanceof Refusal)
        change(approved, payload, ({ status }) =>
          status === 'pending' ? { status: 'failed', error: cause.message } : undefined,
        )
      throw cause
    }
  },

  settled({ services: { store }, touch }, { postId }, state) {
    changeDeliveries(store, touch, postId, ({ status }) => {
      if (state === 'unconfirmed') {
        if (status === 'submitting') return { status: 'uncertain' }
        return status === 'pending' ? { status: 'failed', error: 'It was not sent.' } : undefined
      }
      if (status !== 'uncertain') return undefined
      return foundOut(state === 'succeeded')
    })
  },
})

/** What the founder found on an account whose answer got lost. */
export const foundOut = (published: boolean): Partial<Delivery> =>
  published
    ? { status: 'published', error: null }
    : { status: 'failed', error: 'You found that it was not published.' }

type Change = (delivery: Delivery) => Partial<Delivery> | undefined
const change = ({ services: { store } }: Approved, { postId }: PostPayload, how: Change) =>
  store.write(touch => changeDeliveries(store, touch, postId, how))

async function publish(
  approved: Approved & { executionId: string },
  payload: PostPayload,
): Promise<Settlement> {
  const { services, action, executionId } = approved
  const { store } = services
  const execution = store.get<{ due_at: string | null }>(
    'SELECT due_at FROM executions WHERE id = ?',
    executionId,
  )!
  if (execution.due_at && store.now().getTime() - Date.parse(execution.due_at) > LATE_MS) {
    change(approved, payload, () => ({ status: 'expired' }))
    throw new Refusal('CONFLICT', 'Quorvane was not running when this post was due, so it was not published.')
  }
  const connection = requirePublishing(store, action.workspace_id, payload.connectionId)
  return withToolServer(addressOf(services, connection), async server => {
    const tools = socialToolsOf(await server.tools())
    if (!tools) throw new Refusal('PRECONDITION_FAILED', 'The tool server no longer publishes posts.')
    const media = await handOverMedia(store, action.workspace_id, server, tools, payload.intent.media)
    const open = deliveriesOf(findPost(store, action.workspace_id, payload.postId)).filter(
      ({ status }) => status === 'pending',
    )
    for (const { accountId } of open) {
      const note = (found: Partial<Delivery>) =>
        change(approved, payload, delivery => (delivery.accountId === accountId ? found : undefined))
      note({ status: 'submitting', error: null })
      note(await publishTo(server, tools, payload, { accountId, media, executionId, now: store.now }))
    }
    return settlementOf(payload, deliveriesOf(findPost(store, action.workspace_id, payload.postId)))
  })
}

async function publishTo(
  server: ToolServer,
  tools: SocialTools,
  { intent, labels }: PostPayload,
  given: { accountId: string; media: string[]; executionId: string; now(): Date },
): Promise<Partial<Delivery>> {
  const { accountId, media, executionId } = given
  const { platform, caption, settings } = intent.destinations.find(one => one.accountId === accountId)!
  const account = tools.accounts.find(({ id }) => id === accountId)
  if (!account) return { status: 'failed', error: 'This account is no longer connected.' }
  // Another server may stand at the connection by now, and call another account the same.
  if (account.platform !== platform || account.label !== labels[accountId])
    return {
      status: 'failed',
      error: 'This is no longer the account that you approved. Propose the post anew.',
    }
  const reply = await askOnce(
    server,
    tools.publish,
    { account: accountId, platform, text: caption ?? '', media, settings },
    `${executionId}:${accountId}`,
    replySchema,
  )
  if (!reply) return { status: 'uncertain', error: 'No answer came, so it may or may not be published.' }
  if (reply.status === 'rejected')
    return { status: 'failed', error: reply.message || 'The network refused this post.' }
  return { status: 'published', publishedAt: given.now().toISOString(), postUrl: reply.url ?? null }
}

export function settlementOf({ intent }: Pick<PostPayload, 'intent'>, deliveries: Delivery[]): Settlement {
  const on = (status: Delivery['status']) =>
    platformNames(
      intent.destinations.filter(({ accountId }) =>
        deliveries.some(one => one.accountId === accountId && one.status === status),
      ),
    )
  const [published, failed, uncertain] = [on('published'), on('failed'), on('uncertain')]
  const summary = [
    published && `Published on ${published}.`,
    failed && `Not published on ${failed}.`,
    uncertain && `No answer came from ${uncertain}. Look there, then say in the post what you found.`,
  ]
  return {
    state: uncertain ? 'unconfirmed' : failed ? 'failed' : 'succeeded',
    summary: summary.filter(Boolean).join(' '),
  }
}
