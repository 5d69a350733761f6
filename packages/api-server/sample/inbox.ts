// What people said on the company's accounts. Nothing is connected to the sample, so it stands there as the networks
// would have told it; what the founder and an agent made of it came by the usual ways.
import { completedDays, insightPeriodDates } from '@quorvane/operating-contracts'
import { spendByPlatform } from '../ads/spend-by-platform.ts'
import { keepThread } from '../inbox/read-networks.ts'
import type { Listed, Words } from '../inbox/thread.ts'
import type { NetworkComment } from '../integrations/zernio/inbox.ts'
import type { ChannelResults, OutsidePost } from '../social/records.ts'
import { keepAnswer } from '../store/last-answer.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { calls } from './sample-agent.ts'
import { says, type WorkspaceScene } from './scene.ts'

/**
 * The keys double as the account ids that `keep` hands to keepThread, and the values fill in the
 * platform and label of the listing, so a thread names its account just once.
 */
const ACCOUNTS = {
  linkedin: { platform: 'linkedin', accountLabel: 'Tidewater' },
  facebook: { platform: 'facebook', accountLabel: 'Tidewater Marinas' },
  x: { platform: 'x', accountLabel: '@tidewater' },
}

/**
 * Counts back from the real time, not from the scene's clock, so `clock.minutesAgo` does not shift
 * the dates of messages and comments.
 */
const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()

export async function sampleInbox({
  services,
  accountId,
  founder,
  agent,
  clock,
  workspaceSlug,
}: WorkspaceScene) {
  const { store } = services
  const { id: workspaceId } = findWorkspace(store, accountId, workspaceSlug)
  const own = { workspaceSlug }
  clock.minutesAgo(50)
  // Files one thread and returns what keepThread gives back, which later steps use as the thread
  // id. The kind is taken from the words, so listing and content can't disagree, and `listed` may
  // not carry platform or label because it is spread last and would override the account.
  const keep = (
    externalId: string,
    on: keyof typeof ACCOUNTS,
    listed: Omit<Listed, 'platform' | 'accountLabel'>,
    words: Words,
  ) =>
    store.write(touch =>
      keepThread(store, touch, workspaceId, {
        kind: words.kind,
        accountId: on,
        externalId,
        listed: { ...ACCOUNTS[on], ...listed },
        words,
      }),
    )

  // The listing repeats the newest message by hand: same sender, same text, same two hours. Change
  // one and the other has to follow.
  const talk = keep(
    'talk',
    'facebook',
    { who: 'Jonas Dahl', text: 'And do you take a deposit?', at: hoursAgo(2), isUnread: true },
    {
      kind: 'conversation',
      messages: [
        message(
          'in',
          'Jonas Dahl',
          5,
          'Hello! I run the guest harbour in Mollösund. What does it cost to be on your map?',
        ),
        message(
          'out',
          '',
          4,
          'Hello Jonas! Nothing to be on it. You pay for bookings, and only once the boat has arrived.',
        ),
        message('in', 'Jonas Dahl', 2, 'And do you take a deposit?'),
      ],
    },
  )
  // The count of 3 includes the reply: c1, its answer c2, and c3. Since `comment` gives `own:
  // false` and no replies, both are overridden after the spread.
  const comments = keep(
    'comments',
    'linkedin',
    {
      who: '',
      text: 'Smögens Gästhamn takes its first bookings with us this week. Welcome aboard, Karin!',
      at: hoursAgo(70),
      commentCount: 3,
    },
    {
      kind: 'comments',
      comments: [
        {
          ...comment(
            'c1',
            'Karin Lind',
            30,
            'Eleven boats on the first evening. My phone has never been this quiet.',
          ),
          replies: [{ ...comment('c2', 'Tidewater', 28, 'Enjoy the silence, Karin!'), own: true }],
        },
        comment(
          'c3',
          'Petra Wikström',
          3,
          'Does this also work for harbours that share their berths with a boat club?',
        ),
      ],
    },
  )
  const done = keep(
    'thanks',
    'x',
    {
      who: 'Elin on the water',
      text: 'Found a berth in two minutes. Thank you!',
      at: hoursAgo(26),
      isUnread: true,
    },
    {
      kind: 'conversation',
      messages: [message('in', 'Elin on the water', 26, 'Found a berth in two minutes. Thank you!')],
    },
  )
  keep(
    'mention',
    'linkedin',
    {
      who: 'Västkustens Hamnförbund',
      text: 'Three of our members book their guests with Tidewater now. We’ll share what they learn at the spring meeting.',
      at: hoursAgo(44),
    },
    { kind: 'mention' },
  )

  // Needs a mission with the surface 'growth' on the board already, as `failed` in initiatives.ts
  // starts one; without it, reading `growth.id` throws. If there are several, the first one listed
  // is taken.
  const growth = (await founder.listMissionBoard(own)).find(({ surface }) => surface === 'growth')!
  await founder.steerMission({
    sessionId: growth.id,
    content: 'Somebody asked a question under the post about Smögen. Draft an answer, please.',
  })
  // 'c3' has to be the id of Petra's comment in the thread above, as the draft answers that
  // comment and not the post.
  await agent.reports(
    growth.id,
    calls('draft_inbox_reply', {
      threadId: comments,
      commentId: 'c3',
      text: 'It does, Petra. The club keeps its own berths, and guests see only those that are free that night. Shall I show you on your harbour’s map?',
      suggested: 'lead',
      why: 'She asks for a harbour of her own, and shared berths are what Tidewater does best.',
    }),
  )
  await agent.reports(growth.id, says('The answer to Petra waits in the inbox. She may be a lead.'))
  await agent.ends(growth.id)
  // The text breaks off in the middle of a sentence to show a draft still being written. Revision
  // 0 fits because nothing has saved a draft for this thread before.
  await founder.saveInboxDraft({
    ...own,
    input: {
      threadId: talk,
      text: 'No deposit, Jonas. Guests pay when they',
      target: null,
      expectedRevision: 0,
    },
  })
  await founder.attachInboxLead({ ...own, input: { threadId: talk } })
  await founder.setInboxThreadState({ ...own, input: { threadId: done, state: 'done' } })
  // Built once, so that the spend is asked for exactly the period the channel figures cover.
  const results = channels(new Date())
  // Awaited before the write below, whose callback is synchronous. The result may be empty, and
  // then `spend &&` passes that on instead of reading its fields.
  const spend = await spendByPlatform(services, workspaceId, insightPeriodDates(results.period))
  store.write(() => {
    keepAnswer(store, workspaceId, 'outside posts', OUTSIDE)
    keepAnswer(store, workspaceId, 'channels', {
      ...results,
      spend: spend && { currency: spend.currency, byChannel: Object.fromEntries(spend.byPlatform) },
    })
  })
}

/**
 * The id comes from the age, so two messages in one thread need different hours: the talk with
 * Jonas gets m5, m4 and m2.
 */
const message = (direction: 'in' | 'out', senderName: string, hours: number, text: string) => ({
  id: `m${hours}`,
  direction,
  senderName,
  createdAt: hoursAgo(hours),
  text,
})

const comment = (id: string, authorName: string, hours: number, text: string): NetworkComment => ({
  id,
  own: false,
  authorName,
  authorHandle: '',
  createdAt: hoursAgo(hours),
  hidden: false,
  text,
  canReply: true,
  canHide: true,
  replies: [],
})

/**
 * Its dates are worked out when the module loads, unlike those of the threads, which are worked
 * out when sampleInbox runs.
 */
const OUTSIDE: OutsidePost[] = [
  {
    id: 'outside-1',
    text: 'A quiet evening at the pier in Lysekil.',
    mediaKind: 'image',
    platform: 'facebook',
    accountLabel: 'Tidewater Marinas',
    postUrl: null,
    publishedAt: hoursAgo(130),
    observedAt: hoursAgo(1),
    metrics: [
      { id: 'views', status: 'available', value: 1210 },
      { id: 'likes', status: 'available', value: 88 },
      { id: 'comments', status: 'available', value: 6 },
    ],
  },
]

/**
 * The keys under `values` must match the metric ids. X has null contracts, which says that no
 * figure exists, where 0 would say that none were signed. The null spend is replaced by the
 * caller.
 */
const channels = (now: Date): ChannelResults => ({
  state: 'available',
  period: completedDays(28, now, 'Europe/Copenhagen'),
  note: null,
  metrics: [
    { id: 'leads', label: 'Leads', format: 'count', currency: null, unit: null },
    { id: 'contracts', label: 'New contracts', format: 'count', currency: null, unit: null },
  ],
  channels: [
    { key: 'facebook', label: 'Facebook', values: { leads: 31, contracts: 2 } },
    { key: 'linkedin', label: 'LinkedIn', values: { leads: 24, contracts: 5 } },
    { key: 'search', label: 'Search', values: { leads: 18, contracts: 3 } },
    { key: 'x', label: 'X', values: { leads: 3, contracts: null } },
  ],
  spend: null,
})
