// A spring of posts. Nothing that publishes is connected to the sample, so what went out is written as the networks would
// have confirmed it; what is still to come says so when its time is there.
import type { ActionRow } from '../decisions/action-row.ts'
import { queueExecution } from '../decisions/execution.ts'
import { settle } from '../notifications/notify.ts'
import { type Delivery, findPost } from '../social/post.ts'
import { keepPost } from '../social/propose-post.ts'
import { findWorkspace } from '../workspaces/workspace.ts'
import { DAY, HOUR, type WorkspaceScene } from './scene.ts'

const ACCOUNTS = { linkedin: 'Tidewater', facebook: 'Tidewater Marinas', x: '@tidewater' }
type Platform = keyof typeof ACCOUNTS

export interface SamplePost {
  /** What a week brought on each network, as views and likes. */
  week?: Partial<Record<Platform, [views: number, likes: number]>>
  text: string
  on: Platform[]
  /** In days from today. */
  day: number
  hour?: number
  reason?: string
  waits?: true
  /** Where the network refused it. */
  refused?: Platform
  /** The film that it carries. */
  filmId?: string
}

const POSTS: SamplePost[] = [
  {
    day: -30,
    on: ['linkedin', 'facebook'],
    week: { linkedin: [812, 19], facebook: [1430, 41] },
    text: 'Three marinas, one week, no missed calls. This is what an ordinary Monday looks like now.',
  },
  {
    day: -24,
    on: ['linkedin', 'x'],
    week: { linkedin: [640, 11], x: [390, 4] },
    text: 'A berth is 12 metres long, but is the water deep enough at low tide? Harbour masters know. Boaters should too.',
  },
  {
    day: -17,
    on: ['linkedin', 'facebook'],
    week: { linkedin: [1105, 27], facebook: [980, 33] },
    text: 'Lysekil opened its guest harbour online last night. Eleven boats had booked before breakfast.',
  },
  {
    day: -10,
    on: ['linkedin'],
    week: { linkedin: [2260, 74] },
    text: 'We asked forty skippers what annoys them most about guest harbours. Not the price. Not knowing whether there is room.',
  },
  {
    day: -6,
    on: ['linkedin'],
    text: 'Harbour masters told us that the phone rings most between eight and nine. From today, boaters see free berths before they call.',
  },
  {
    day: -3,
    on: ['linkedin', 'facebook'],
    text: 'Smögens Gästhamn takes its first bookings with us this week. Welcome aboard, Karin!',
  },
  {
    day: -1,
    hour: 14,
    on: ['facebook', 'x'],
    refused: 'x',
    text: 'How deep is your keel? Our harbour map now leaves out every berth that is too shallow for your boat.',
  },
  {
    day: 1,
    on: ['linkedin', 'facebook'],
    text: 'Five minutes before the season: berths, prices, opening hours, payout account. That is the whole checklist.',
  },
  {
    day: 3,
    hour: 15,
    on: ['facebook'],
    text: 'Sailing with children? These four marinas have a playground that can be seen from the pier.',
  },
  {
    day: 2,
    hour: 10,
    waits: true,
    on: ['linkedin', 'x'],
    reason: 'Three harbour masters asked this week how guests pay. An answer in public saves them the call.',
    text: 'Guests pay when they book, and the marina has its money two days after they arrive. No invoices, no envelopes under the office door.',
  },
]

export async function samplePosts(scene: WorkspaceScene) {
  const { founder, workspaceSlug } = scene
  const board = await founder.listMissionBoard({ workspaceSlug })
  const missionId = board.find(row => row.surface === 'growth')!.id
  for (const post of POSTS) putPost(scene, missionId, post)
}

export function putPost(
  { services, accountId, clock, workspaceSlug }: WorkspaceScene,
  missionId: string | null,
  { text, on, day, hour = 8, reason, waits, refused, week, filmId }: SamplePost,
) {
  const { store } = services
  const workspace = findWorkspace(store, accountId, workspaceSlug)
  const place = { workspaceId: workspace.id, missionId }
  const at = new Date(Date.now() + day * DAY * 60_000)
  at.setUTCHours(hour, 0, 0, 0)
  const isPast = at.getTime() < Date.now()
  clock.minutesAgo(waits ? 3 * HOUR : (isPast ? -day : 0) * DAY + 20 * HOUR)
  store.write(touch => {
    const postId = keepPost(services, touch, place, {
      connectionId: 'none',
      reason: reason ?? null,
      labels: ACCOUNTS,
      intent: {
        text,
        media: filmId ? [{ mediaId: filmId, kind: 'video' }] : [],
        destinations: on.map(platform => ({ accountId: platform, platform, caption: text, settings: {} })),
        time: { kind: 'at', at: at.toISOString(), timezone: 'Europe/Copenhagen' },
      },
    })
    if (waits) return
    const row = findPost(store, workspace.id, postId)
    const action = store.get<ActionRow>('SELECT * FROM actions WHERE id = ?', row.action_id)!
    settle(store, touch, workspace.id, action.id)
    store.run(
      'UPDATE actions SET status = ?, decided_at = ? WHERE id = ?',
      isPast ? (refused ? 'Failed' : 'Executed') : 'Approved',
      store.now().toISOString(),
      action.id,
    )
    const executionId = queueExecution(store, action)
    const deliveries = (JSON.parse(row.deliveries) as Delivery[]).map((delivery): Delivery => {
      if (!isPast) return { ...delivery, status: 'scheduled' }
      return delivery.accountId === refused
        ? { ...delivery, status: 'failed', error: 'X was asked too often.' }
        : { ...delivery, status: 'published', publishedAt: at.toISOString() }
    })
    store.run(
      'UPDATE social_posts SET deliveries = ?, ended_at = ? WHERE id = ?',
      JSON.stringify(deliveries),
      isPast ? at.toISOString() : null,
      postId,
    )
    const summary = refused ? 'Published on Facebook. Not published on X.' : null
    store.run('UPDATE actions SET result_summary = ? WHERE id = ?', summary, action.id)
    store.run(
      `UPDATE executions SET state = 'succeeded', resolved_by = 'source', updated_at = ? WHERE id = ?`,
      isPast ? at.toISOString() : store.now().toISOString(),
      executionId,
    )
    // A third of a week's attention comes on its first day.
    for (const [platform, [views, likes]] of Object.entries(week ?? {}))
      for (const [age, part] of [
        [1, 3],
        [7, 1],
      ] as const)
        store.insert('post_readings', {
          post_id: postId,
          account_id: platform,
          day: age,
          workspace_id: workspace.id,
          captured_at: new Date(at.getTime() + (age * 24 + 1) * 3_600_000).toISOString(),
          metrics: JSON.stringify([
            { id: 'views', status: 'available', value: Math.round(views / part) },
            { id: 'likes', status: 'available', value: Math.round(likes / part) },
          ]),
        })
  })
}
