// kill -9 of the server while a network takes what the founder approved: it is never sent a second time, and the founder
// is asked what became of it.
import { randomUUID } from 'node:crypto'
import { emptySalesLead } from '@quorvane/operating-contracts'
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { type KillableServer, killableServer } from '../testing/killable-server.ts'
import { type Client, until } from '../testing/test-server.ts'
import { fillNetworks } from '../testing/zernio/fill-networks.ts'
import { startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'

let program: Awaited<ReturnType<typeof killableServer>>
let zernio: ZernioStandIn
let server: KillableServer
beforeAll(async () => {
  program = await killableServer('killed-publishing')
})
beforeEach(async () => {
  zernio = await startZernio()
  fillNetworks(zernio)
  server = await program({ zernio: zernio.address })
})
afterEach(async () => {
  await server.close()
  await zernio.close()
})

type Own = { workspaceSlug: string }
/** Asks for it; answers how to see that nobody knows what became of it. */
type Change = (client: Client, own: Own) => Promise<(client: Client) => Promise<unknown>>

async function approve(client: Client, own: Own) {
  const [row] = await client.listDecisionQueue.query(own)
  if (row?.kind !== 'action') throw new Error('Nothing waits.')
  const decision = { actionId: row.id, decision: 'approve' as const, expectedActionHash: row.actionHash }
  void client.decideAction.mutate(decision).catch(() => {})
}

const post: Change = async (client, own) => {
  const { connectionId } = await client.listSocialAccounts.query(own)
  const draft = {
    connectionId: connectionId!,
    missionId: null,
    text: 'The season opens.',
    media: [{ mediaId: await server.picture(client, own.workspaceSlug) }],
    destinations: [{ accountId: 'li', caption: null, settings: {} }],
    time: { kind: 'on_approval' as const },
  }
  await client.proposeSocialPost.mutate({ ...own, draft, requestKey: randomUUID() })
  await approve(client, own)
  return async again => (await again.listSocialPosts.query(own)).posts[0]!.status === 'uncertain'
}

const ad: Change = async (client, own) => {
  const ceiling = { amountCents: 1e6, currency: 'EUR', expectedRevision: 0 }
  await client.setAdCeiling.mutate({ ...own, input: ceiling })
  const draft = {
    op: 'launch' as const,
    accountId: 'li',
    adAccountId: 'card',
    headline: 'Berths by phone?',
    body: 'Not any more.',
    linkUrl: 'https://havn.example/',
    callToAction: 'SIGN_UP' as const,
    mediaId: await server.picture(client, own.workspaceSlug),
    dailyBudgetCents: 2000,
    endsAt: new Date(Date.now() + 864_000_000).toISOString(),
    audience: { kind: 'reach' as const, countries: ['SE'], ageMin: 18, ageMax: 65 },
    missionId: null,
  }
  await client.proposeAd.mutate({ ...own, input: { draft, requestKey: randomUUID() } })
  await approve(client, own)
  // It is found where it runs, and looked for otherwise.
  return async again => {
    const { ads, pending } = await again.listAds.query({ ...own, input: { days: 28 } })
    return zernio.ads.ads.length ? ads[0]?.quorvane?.status === 'active' : pending[0]?.status === 'creating'
  }
}

const answer =
  (kind: 'conversation' | 'comments', isPrivate = false): Change =>
  async (client, own) => {
    const { items } = await client.listInbox.query(own)
    const { threadId } = items.find(item => item.kind === kind)!
    await client.getInboxThread.query({ ...own, thread: { threadId } })
    const words = { threadId, text: 'Yes.' }
    void (
      isPrivate
        ? client.sendInboxPrivateReply.mutate({ ...own, input: { ...words, commentId: 'c1' } })
        : client.sendInboxReply.mutate({ ...own, input: { ...words, target: null, expectedRevision: 0 } })
    ).catch(() => {})
    // Reading the thread again finds a public answer where it stands.
    return async again => {
      const { thread, unconfirmed } = await again.getInboxThread.query({ ...own, thread: { threadId } })
      return isPrivate ? unconfirmed.length : thread.sending?.isUnderWay === false || thread.draft === null
    }
  }

const message: Change = async (client, own) => {
  const at = new Date().toISOString()
  const { id: recordId } = await client.saveSalesRecord.mutate({
    ...own,
    document: {
      ...emptySalesLead(at),
      title: 'Ada',
      handles: [{ platform: 'x', handle: 'ada' }],
      activities: [{ id: 'd1', kind: 'draft' as const, text: 'Shall I show you?', at }],
    },
  })
  const input = { recordId, activityId: 'd1', expectedRevision: 1, platform: 'x' }
  void client.sendSalesDraftMessage.mutate({ ...own, input }).catch(() => {})
  return async again => {
    const { document } = (await again.getSalesRecord.query({ ...own, recordId })).record
    return (document as { activities: Record<string, unknown>[] }).activities[0]!.unconfirmedExecutionId
  }
}

const CHANGES: [string, Change, on: string, made: () => unknown[]][] = [
  ['a post', post, 'POST /v1/posts', () => zernio.posts.posts],
  ['an ad', ad, 'POST /v1/ads/create', () => zernio.ads.ads],
  [
    'an answer',
    answer('conversation'),
    'POST /v1/inbox/conversations/conversation-karin/messages',
    () => zernio.inbox.conversations[0]!.messages.slice(1),
  ],
  [
    'an answer under a post',
    answer('comments'),
    'POST /v1/inbox/comments/instagram-post-1',
    () => zernio.inbox.commentedPosts[0]!.comments.slice(1),
  ],
  [
    'a private answer',
    answer('comments', true),
    'POST /v1/inbox/comments/instagram-post-1/c1/private-reply',
    () => zernio.inbox.privateReplies,
  ],
  ['a first message', message, 'POST /v1/inbox/conversations', () => zernio.inbox.conversations.slice(1)],
]

it.each(
  CHANGES.flatMap(([what, ...change]) => [
    [`${what} that arrived`, ...change, 1] as const,
    [`${what} that got lost`, ...change, 0] as const,
  ]),
)('sends nothing again: %s', async (_what, ask, on, made, times) => {
  let client = await server.start()
  const workspace = await client.createWorkspace.mutate({ name: 'Harbour', timezone: 'UTC' })
  const own = { workspaceSlug: workspace.slug }
  await client.saveZernioConnection.mutate({ workspaceId: workspace.id, key: zernio.key })
  if (!times) zernio.faults.push({ on, does: 'dropped', times: 1 })
  const killed = new Promise<void>(done => {
    zernio.ears.hear = async asked => {
      if (asked !== on) return
      await server.kill()
      done()
    }
  })
  const isOpen = await ask(client, own)
  await killed

  client = await server.start()
  await until(() => isOpen(client), 'the question what became of it')
  expect(zernio.requests.filter(({ method, path }) => `${method} ${path}` === on)).toHaveLength(1)
  expect(made()).toHaveLength(times)
})

it('knows that a post was not sent whose picture was still on its way, and asks nothing', async () => {
  let client = await server.start()
  const { id: workspaceId, slug } = await client.createWorkspace.mutate({ name: 'Harbour', timezone: 'UTC' })
  const own = { workspaceSlug: slug }
  await client.saveZernioConnection.mutate({ workspaceId, key: zernio.key })
  const killed = new Promise<void>(done => {
    zernio.ears.hear = async asked => {
      if (asked.startsWith('PUT')) done(await server.kill())
    }
  })
  await post(client, own)
  await killed
  zernio.ears.hear = async () => {}

  client = await server.start()
  const [seen] = (await client.listSocialPosts.query(own)).posts
  expect(seen).toMatchObject({
    status: 'failed',
    lastError: 'Quorvane was interrupted before this post was sent.',
    destinations: [{ status: 'failed', error: 'It was not sent.' }],
  })
  await client.retrySocialPost.mutate({ ...own, postId: seen!.id, expectedRevision: seen!.revision })
  await until(async () => zernio.posts.posts.length === 1, 'the post')
})
