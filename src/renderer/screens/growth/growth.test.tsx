import type { ProposePostResult, SocialAccountsState, SocialPost } from '@quorvane/api-server'
import { act, screen, waitFor, within } from '@testing-library/react'
import { Link } from 'react-router'
import { expect, test, vi } from 'vitest'
import { useSocialPostActions } from '../../data/social.data.ts'
import type { ApiInputs } from '../../lib/api.ts'
import { refusal } from '../../testing/api-stub.ts'
import { HAVN, socialAccounts, socialPost } from '../../testing/posts.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { GrowthToday } from './GrowthToday.tsx'
import { growthToday } from './growth.model.ts'
import { PostComposer } from './PostComposer.tsx'
import { PostRoom } from './PostRoom.tsx'

const ACCOUNTS = socialAccounts({ ...HAVN, label: 'LI' }, { ...HAVN, id: 'x', label: 'X', platform: 'x' })
const NONE: SocialAccountsState = {
  ...ACCOUNTS,
  connected: false,
  connectionId: null,
  accounts: [],
  selectedIds: [],
}
const press = (name: string) => screen.findByRole('button', { name })

const compose = (
  accounts: SocialAccountsState,
  propose: (given: ApiInputs['proposeSocialPost']) => ProposePostResult = () => ({
    status: 'refused',
    issues: [],
  }),
  posts: SocialPost[] = [],
) =>
  renderScreen(
    <PostComposer />,
    {
      listSocialAccounts: accounts,
      listSocialPosts: { posts, timezone: 'UTC' },
      listCreativeLibrary: { connected: false, models: [], assets: [], generations: [] },
      listMissionBoard: [],
      listDecisionQueue: [],
      proposeSocialPost: propose,
    },
    { route: '/growth/posts/new', path: '/growth/posts/new' },
  )

test('a post that was written before drafts had names is found', async () => {
  const nameless = 'qv:post-draft:v2:["account-1","workspace-1",null]'
  localStorage.setItem(nameless, JSON.stringify({ version: 1, draft: { text: 'Ahoy' }, requestKey: 'k' }))
  compose(NONE)
  await waitFor(() => expect(screen.getByRole('textbox', { name: 'Post text' })).toHaveValue('Ahoy'))
  expect(localStorage.getItem(nameless)).toBeNull()
})

test('a draft outlives the screen while nothing is connected, and can’t be proposed', async () => {
  const { user, unmount } = compose(NONE)
  expect(await screen.findByText(/No social account can publish yet/)).toBeVisible()
  await user.type(await screen.findByRole('textbox', { name: 'Post text' }), 'Ahoy')
  expect(await press('Propose')).toBeDisabled()
  expect(screen.getByText('Choose an account.')).toBeVisible()
  unmount()
  compose(NONE)
  expect(await screen.findByRole('textbox', { name: 'Post text' })).toHaveValue('Ahoy')
})

test('a new post begins with what a cancelled one said, but for the consents that were given to that', async () => {
  const [consent, settings] = ['expressConsentGiven', { privacyLevel: 'SELF_ONLY', isAiGenerated: true }]
  const destinations = [
    { accountId: 'li', platform: 'linkedin', caption: 'Ahoy', settings: {} },
    { accountId: 'x', platform: 'x', caption: 'Ahoy, X', settings: { ...settings, [consent]: true } },
  ]
  const cancelled = socialPost({
    status: 'cancelled',
    cancelledAt: new Date().toISOString(),
    missionId: 'm1',
    intent: {
      text: 'Ahoy',
      media: [{ mediaId: 'f', kind: 'image' }],
      destinations,
      time: { kind: 'on_approval' },
    },
  })
  const { user, called } = compose(ACCOUNTS, undefined, [cancelled])
  await user.click(await screen.findByRole('button', { name: /^Ahoy/ }))
  expect(screen.queryByText('Begin with a cancelled post')).toBeNull()
  await user.click(await press('Propose'))
  expect(called('proposeSocialPost')[0]?.input).toMatchObject({
    draft: {
      text: 'Ahoy',
      media: [{ mediaId: 'f' }],
      missionId: 'm1',
      destinations: [
        { accountId: 'li', caption: null },
        { accountId: 'x', caption: 'Ahoy, X', settings: { ...settings, [consent]: false } },
      ],
    },
  })
})

test('a post that isn’t out yet is corrected with its words and its time, beside a new one that was begun', async () => {
  const time = { kind: 'at' as const, at: '2099-03-12T08:10:00.000Z', timezone: 'Europe/Berlin' }
  const post = socialPost({
    status: 'scheduled',
    action: null,
    scheduledAt: time.at,
    intent: { ...socialPost().intent, text: 'The saeson opens.', time },
  })
  const answers = {
    listSocialAccounts: ACCOUNTS,
    listSocialPosts: { posts: [post], timezone: 'Europe/Berlin' },
    listSocialResults: { rows: [], note: null },
    getSocialPost: {
      ...post,
      corrected: { ...post.intent, media: [{ mediaId: 'corrected', kind: 'video' as const }] },
    },
    listCreativeLibrary: { connected: false, models: [], assets: [], generations: [] },
    listMissionBoard: [],
    listDecisionQueue: [],
    proposeSocialPost: { status: 'proposed' as const, postId: 'post-2' },
  }
  const begun = compose(ACCOUNTS)
  await begun.user.type(await screen.findByRole('textbox', { name: 'Post text' }), 'Another')
  begun.unmount()
  const room = renderScreen(<PostRoom />, answers, {
    route: '/growth/posts/post-1',
    path: '/growth/posts/:postId',
  })
  const route = (await screen.findByRole('link', { name: 'Change' })).getAttribute('href')!
  room.unmount()
  const { user, called } = renderScreen(<PostComposer />, answers, { route, path: '/growth/posts/new' })
  const text = await screen.findByRole('textbox', { name: 'Post text' })
  expect(text).toHaveValue('The saeson opens.')
  await user.clear(text)
  await user.type(text, 'The season opens.')
  await user.click(await press('Propose'))
  expect(called('proposeSocialPost')[0]?.input).toMatchObject({
    insteadOf: 'post-1',
    draft: {
      text: 'The season opens.',
      media: [{ mediaId: 'corrected' }],
      time: { at: '2099-03-12T09:10:00+01:00' },
    },
  })
})

test('a post tells which of its accounts it leaves out, since their sign-in ended', async () => {
  const [li, x] = ACCOUNTS.accounts
  const { intent } = socialPost()
  const destinations = [li!, x!].map(({ id, platform }) => ({
    accountId: id,
    platform,
    caption: null,
    settings: {},
  }))
  const cancelled = socialPost({
    status: 'cancelled',
    cancelledAt: new Date().toISOString(),
    intent: { ...intent, destinations },
  })
  const { user } = compose(socialAccounts(li!, { ...x!, publishing: 'reconnect' }), undefined, [cancelled])
  await user.click(await screen.findByRole('button', { name: /^The season/ }))
  expect(screen.getByText(/^Left out/)).toHaveTextContent('can’t publish now: X · X.')
})

test('a post waits for the film that is being added to it', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  const { user } = compose(ACCOUNTS)
  await user.click(await screen.findByRole('switch', { name: 'Post to X' }))
  await user.type(screen.getByRole('textbox', { name: 'Post text' }), 'Ahoy')
  expect(await press('Propose')).toBeEnabled()
  const film = new File(['x'], 'boat.mp4', { type: 'video/mp4' })
  await user.upload(screen.getByLabelText('Add images or a video'), film)
  expect(await press('Propose')).toBeDisabled()
})

test('a refusal stands with its account until something changes, and every try has the same key', async () => {
  const keys = new Set<string>()
  let tries = 0
  const { user, address } = compose(ACCOUNTS, given => {
    keys.add(given.requestKey)
    return tries++
      ? { status: 'proposed', postId: 'post-9' }
      : { status: 'refused', issues: [{ message: 'This account can’t publish now.', accountId: 'x' }] }
  })
  expect(await screen.findByText('Choose an account.')).toBeVisible()
  await user.click(screen.getByRole('switch', { name: 'Post to X' }))
  await user.type(screen.getByRole('textbox', { name: 'Post text' }), 'Ahoy')
  await user.click(await press('Propose'))
  const fault = await screen.findByText('This account can’t publish now.')
  expect(fault.closest('li')).toHaveTextContent('X · X')
  await user.type(screen.getByRole('textbox', { name: 'Caption for X' }), '!')
  expect(screen.queryByText('This account can’t publish now.')).toBeNull()
  await user.click(await press('Propose'))
  await expect.poll(address).toBe('/growth/posts/post-9')
  expect(keys.size).toBe(1)
})

test('a post of a film can be written once the film and where its program publishes are known', async () => {
  const opened: (() => void)[] = []
  /** As much of it as the composer reads. */
  const held = (answer: object) => new Promise<never>(done => opened.push(() => done(answer as never)))
  renderScreen(
    <PostComposer />,
    {
      listSocialAccounts: ACCOUNTS,
      listSocialPosts: { posts: [], timezone: 'UTC' },
      listMissionBoard: [],
      getCreativeRun: () =>
        held({
          programId: 'program-1',
          missionId: null,
          brief: { message: 'Ahoy' },
          postText: null,
          selectedRenderId: 'cut',
          renders: [{ id: 'cut', status: 'ready', mediaId: 'film' }],
        }),
      getContentProgram: () => held({ document: { destinations: [{ accountId: 'x' }] } }),
    },
    { route: '/growth/posts/new?runId=run-1', path: '/growth/posts/new' },
  )
  await waitFor(() => expect(opened).toHaveLength(1))
  expect(screen.queryByRole('textbox')).toBeNull()
  await act(async () => opened[0]!())
  await waitFor(() => expect(opened).toHaveLength(2))
  expect(screen.queryByRole('textbox')).toBeNull()
  await act(async () => opened[1]!())
  expect(await screen.findByRole('textbox', { name: 'Post text' })).toHaveValue('Ahoy')
  expect(screen.getByRole('switch', { name: 'Post to X' })).toBeChecked()
})

test('says before a film is posted again where it is, and where another post of it waits', async () => {
  const film = [{ mediaId: 'film', kind: 'video' as const }]
  const [onLinkedIn] = socialPost().destinations
  const waiting = socialPost({
    id: 'waits',
    intent: { ...socialPost().intent, media: film },
    destinations: [{ ...onLinkedIn!, status: 'awaiting_approval' }],
  })
  const listFilmPosts = [
    waiting,
    socialPost({ id: 'out', destinations: [{ ...onLinkedIn!, status: 'published' }] }),
    socialPost({
      id: 'other',
      destinations: [{ ...onLinkedIn!, accountId: 'x', platform: 'x', status: 'awaiting_approval' }],
    }),
  ]
  const said = async () => (await screen.findByText(/^This film already/)).textContent
  // Where it is approved, of the other posts on its own accounts.
  const { unmount } = renderScreen(<Today posts={[waiting]} />, { listFilmPosts })
  expect(await said()).toBe('This film already has a post on LinkedIn · Havn (published).')
  unmount()

  const { user } = renderScreen(
    <PostComposer />,
    {
      listSocialAccounts: ACCOUNTS,
      listSocialPosts: { posts: [], timezone: 'UTC' },
      listMissionBoard: [],
      getCreativeRun: {
        programId: null,
        brief: { message: 'Ahoy' },
        selectedRenderId: 'cut',
        renders: [{ id: 'cut', status: 'ready', mediaId: 'film' }],
      } as never,
      listFilmPosts,
    },
    { route: '/growth/posts/new?runId=run-1', path: '/growth/posts/new' },
  )
  await user.click(await screen.findByRole('switch', { name: 'Post to X' }))
  expect(await said()).toBe('This film already has a post on X · Havn (awaiting approval).')
  await user.click(screen.getByRole('switch', { name: 'Post to LI' }))
  await expect
    .poll(said)
    .toBe(
      'This film already has a post on LinkedIn · Havn (awaiting approval), LinkedIn · Havn (published), X · Havn (awaiting approval).',
    )
})

function Today({ posts }: { posts: SocialPost[] }) {
  const today = growthToday(posts, ACCOUNTS, Date.now())
  return (
    <GrowthToday
      today={today}
      isConnected
      isEmpty={false}
      actions={useSocialPostActions()}
      timezone="Pacific/Kiritimati"
    />
  )
}

test('says when the next posts go out by the founder’s clock, as their calendar does', async () => {
  renderScreen(
    <Today posts={[socialPost({ status: 'scheduled', scheduledAt: '2031-10-03T19:00:00Z' })]} />,
    {},
  )
  const next = within(await screen.findByRole('list', { name: 'Next up' }))
  expect(next.getByText(/^Oct 4, 2031 at 9:00 AM/)).toBeVisible()
})

test('approves exactly the post that is shown, and says why it was not published', async () => {
  const { user, called } = renderScreen(<Today posts={[socialPost()]} />, {
    decideAction: {
      status: 'Failed',
      dispatch: { status: 'Failed', resultSummary: 'LinkedIn is closed.', error: false },
    },
  })
  const card = within(await screen.findByRole('article', { name: 'The season opens.' }))
  expect(card.getByText('LinkedIn · Havn')).toBeVisible()
  await user.click(card.getByRole('button', { name: 'Approve' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('LinkedIn is closed.')
  expect(called('decideAction').map(({ input }) => input)).toEqual([
    { actionId: 'action-1', decision: 'approve', expectedActionHash: 'hash-1' },
  ])
})

test('a refusal that comes late doesn’t show over the next post, but at its own', async () => {
  let refuse = () => {}
  const { user } = renderScreen(
    <>
      <Link to="/growth/posts/post-1">First</Link>
      <Link to="/growth/posts/post-2">Second</Link>
      <PostRoom />
    </>,
    {
      listSocialResults: { rows: [], note: null },
      getSocialPost: ({ postId }) =>
        socialPost({ id: postId, intent: { ...socialPost().intent, text: postId } }),
      cancelSocialPost: () =>
        new Promise<never>((_, reject) => {
          refuse = () => reject(refusal('CONFLICT', 'It is on its way.'))
        }),
    },
    { route: '/growth/posts/post-2', path: '/growth/posts/:postId' },
  )
  const heading = (name: string) => screen.findByRole('heading', { level: 1, name })
  // Read before, the second post shows at once.
  await heading('post-2')
  await user.click(screen.getByRole('link', { name: 'First' }))
  await heading('post-1')
  await user.click(screen.getByRole('button', { name: 'Cancel' }))
  await user.click(screen.getByRole('link', { name: 'Second' }))
  await heading('post-2')
  await act(async () => refuse())
  expect(screen.queryByRole('alert')).toBeNull()
  await user.click(screen.getByRole('link', { name: 'First' }))
  expect(await screen.findByText('It is on its way.')).toBeVisible()
})

test('tells of each account how the post was delivered, and what it earned', async () => {
  const [destination] = socialPost().destinations
  const reading = (ageDays: number, value: number) => ({
    ageDays,
    capturedAt: '2026-03-11T08:00:00Z',
    status: 'available',
    metrics: [{ id: 'views', status: 'available', value }],
  })
  renderScreen(
    <PostRoom />,
    {
      getSocialPost: socialPost({
        status: 'partial',
        action: null,
        destinations: [
          { ...destination!, status: 'published', postUrl: 'https://linkedin.example/1' },
          { ...destination!, id: 'destination-2', platform: 'x', status: 'failed', error: 'X is closed.' },
        ],
      }),
      listSocialResults: {
        note: null,
        rows: [
          {
            postId: 'post-1',
            destinationId: 'destination-1',
            accountId: 'li',
            accountLabel: 'Havn',
            platform: 'linkedin',
            postUrl: null,
            publishedAt: null,
            text: '',
            mediaKind: 'none',
            versusPool: 1.4,
            readings: [reading(7.2, 1234), reading(0.5, 56)],
          },
        ],
      },
    },
    { route: '/growth/posts/post-1', path: '/growth/posts/:postId' },
  )
  const table = within(await screen.findByRole('table', { name: 'Accounts' }))
  await table.findByRole('link', { name: 'Boost' })
  expect(table.getByRole('link', { name: 'LinkedIn · Havn' })).toHaveAttribute(
    'href',
    'https://linkedin.example/1',
  )
  expect(table.getAllByRole('cell').map(cell => cell.textContent)).toEqual([
    'LinkedIn · Havn',
    'Published',
    '56 views',
    '1,234 viewsBoost',
    'X · Havn',
    'Not publishedX is closed.',
    '—',
    '—',
  ])
})

const UNCERTAIN: Partial<SocialPost> = {
  status: 'uncertain',
  action: null,
  unconfirmedExecutionId: 'e',
  destinations: socialPost().destinations.map(one => ({ ...one, status: 'uncertain' })),
}
const ahead = new Date(Date.now() + 3_600_000).toISOString()
test.each<[string, Partial<SocialPost>, string[]]>([
  ['awaiting', {}, ['Cancel', 'Approve']],
  ['scheduled', { status: 'scheduled', action: null }, ['Cancel']],
  ['published', { status: 'published', action: null }, []],
  ['failed', { status: 'failed', action: null, retryableUntil: ahead }, ['Retry']],
  ['long failed', { status: 'failed', action: null, retryableUntil: '2020-01-01T00:00:00Z' }, []],
  ['uncertain before its time', { ...UNCERTAIN, unconfirmedExecutionId: null }, []],
  ['uncertain', UNCERTAIN, ['It did not', 'It happened']],
])('offers what can be decided of a post that is %s', async (_what, given, buttons) => {
  renderScreen(
    <PostRoom />,
    { getSocialPost: socialPost(given), listSocialResults: { rows: [], note: null } },
    { route: '/growth/posts/post-1', path: '/growth/posts/:postId' },
  )
  await screen.findByRole('heading', { level: 1, name: 'The season opens.' })
  expect(screen.queryAllByRole('button').map(button => button.textContent)).toEqual(buttons)
})

test('a refused cancelling is told until the post stands elsewhere', async () => {
  let post = socialPost({ status: 'scheduled', action: null })
  const { user, queryClient } = renderScreen(
    <PostRoom />,
    {
      getSocialPost: () => post,
      listSocialResults: { rows: [], note: null },
      cancelSocialPost: () => {
        throw refusal('BAD_REQUEST', 'The post may still go out.')
      },
    },
    { route: '/growth/posts/post-1', path: '/growth/posts/:postId' },
  )
  await user.click(await screen.findByRole('button', { name: 'Cancel' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('The post may still go out.')
  post = socialPost({ status: 'cancelled', action: null })
  await act(() => queryClient.invalidateQueries())
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull())
})
