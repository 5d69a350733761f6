import type { DiscussionSummary } from '@quorvane/api-server'
import { screen, waitFor, within } from '@testing-library/react'
import { expect, it } from 'vitest'
import { type Answers, refusal } from '../../../testing/api-stub.ts'
import { READY_RUNTIMES } from '../../../testing/records.ts'
import { InWorkspace, renderScreen, WORKSPACE } from '../../../testing/render-screen.tsx'
import { DiscussionIdeaHandoff } from './DiscussionIdeaHandoff.tsx'
import { Discussions } from './Discussions.tsx'

const row = (own: Partial<DiscussionSummary> = {}): DiscussionSummary => ({
  id: 'd1',
  title: 'Price',
  updatedAt: '2026-03-02T12:00:00.000Z',
  runStatus: 'Completed',
  pendingPrompts: 0,
  archived: false,
  lastReply: 'Raise it.',
  surface: 'company_discussion',
  ...own,
})
const open = (answers: Answers, route = '/company/discussions') =>
  renderScreen(
    <InWorkspace>
      <Discussions />
    </InWorkspace>,
    {
      getNativeRuntimes: READY_RUNTIMES,
      listWorkspaceDiscussions: { items: [], nextCursor: null },
      ...answers,
    },
    { route },
  )
const button = (name: string) => screen.getByRole('button', { name })

it.each<[string, Partial<DiscussionSummary>, boolean]>([
  ['Open', {}, true],
  ['Open', { runStatus: 'Failed' }, true],
  ['Active', { runStatus: 'Queued' }, false],
  ['Active', { pendingPrompts: 1 }, false],
])('reads %s for %j', async (state, own, canClose) => {
  open({ listWorkspaceDiscussions: { items: [row(own)], nextCursor: null } })
  expect(await screen.findByText(new RegExp(`^${state} · `))).toBeVisible()
  expect((button('Close') as HTMLButtonElement).disabled).toBe(!canClose)
})

it('keeps a refused name with the reason, and sends what was on screen', async () => {
  let refuse = true
  const { user, called } = open({
    listWorkspaceDiscussions: { items: [row({ surface: 'company_setup' })], nextCursor: null },
    updateWorkspaceDiscussion: () => {
      if (refuse) throw refusal('CONFLICT', 'This changed.')
      return null as never
    },
  })
  expect(await screen.findByText('Workspace intake history · Raise it.')).toBeVisible()
  await user.click(button('Rename'))
  const field = screen.getByRole('textbox', { name: 'New discussion name' })
  expect(field).toHaveValue('Price')
  await user.type(field, 's{Enter}')
  expect(await screen.findByRole('alert')).toHaveTextContent('This changed.')
  expect(field).toHaveValue('Prices')
  refuse = false
  await user.click(button('Save name'))
  await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
  expect(called('updateWorkspaceDiscussion').at(-1)?.input).toEqual({
    workspaceSlug: 'northwind',
    sessionId: 'd1',
    expectedUpdatedAt: row().updatedAt,
    title: 'Prices',
  })
})

it('begins each view at its newest page', async () => {
  const { user } = open({
    listWorkspaceDiscussions: ({ archived, cursor }) => ({
      items: [row({ title: `${archived ? 'closed' : 'active'} from ${cursor ?? 'the newest'}` })],
      nextCursor: cursor ? null : '7',
    }),
  })
  await user.click(await screen.findByRole('button', { name: 'Older discussions' }))
  expect(await screen.findByText('active from 7')).toBeVisible()
  expect(screen.queryByRole('button', { name: 'Older discussions' })).toBeNull()
  await user.click(within(screen.getByRole('group', { name: 'Discussion view' })).getByText('Closed'))
  expect(await screen.findByText('closed from the newest')).toBeVisible()
  expect(screen.queryByRole('button', { name: 'Newest discussions' })).toBeNull()
})

it('starts from the template, once it has a name', async () => {
  const answers = { startWorkspaceDiscussion: { sessionId: 'new-one' } }
  const route = '/company/discussions?new=1'
  const { user, called, unmount } = open(answers, route)
  await user.type(await screen.findByRole('textbox', { name: 'Opening message' }), 'How do we work?')
  const start = button('Start discussion')
  await waitFor(() => expect(start).toBeEnabled())
  await user.click(start)
  expect(await screen.findByRole('alert')).toHaveTextContent('Give this discussion a name.')
  expect(screen.getByRole('textbox', { name: 'Discussion name' })).toHaveFocus()
  expect(called('startWorkspaceDiscussion')).toEqual([])
  await user.click(button('Working agreements'))
  expect(screen.queryByRole('alert')).toBeNull()
  // Whoever looks elsewhere and begins an ordinary one finds their own words, and none of the template's.
  unmount()
  const again = open(answers, route)
  await waitFor(() => expect(button('Start discussion')).toBeEnabled())
  expect(screen.getByRole('textbox', { name: 'Discussion name' })).toHaveValue('')
  await again.user.type(screen.getByRole('textbox', { name: 'Discussion name' }), 'Prices')
  await again.user.click(button('Working agreements'))
  await again.user.click(button('Start discussion'))
  await expect.poll(again.address).toBe('/initiatives/new-one')
  expect(again.called('startWorkspaceDiscussion')[0]?.input).toMatchObject({
    title: 'Working agreements',
    openingMessage: 'How do we work?',
    template: 'working_agreements',
    mediaIds: [],
  })
})

it.each([
  ['1', 'Discussion name'],
  ['agreements', 'Opening message'],
])('begins with what is still to be written: ?new=%s', async (begun, field) => {
  open({}, `/company/discussions?new=${begun}`)
  expect(await screen.findByRole('textbox', { name: field })).toHaveFocus()
})

it('keeps the name where the template is cleared', async () => {
  const { user } = open({}, '/company/discussions?new=1')
  const name = () => screen.findByRole('textbox', { name: 'Discussion name' })
  await user.type(await screen.findByRole('textbox', { name: 'Opening message' }), 'How do we sell?')
  await waitFor(() => expect(button('Start discussion')).toBeEnabled())
  await user.clear(await name())
  await user.click(button('Working agreements'))
  await user.type(await name(), ' of sales')
  await user.click(button('Clear template'))
  expect(await name()).toHaveValue('Working agreements of sales')
})

it.each([
  ['2026-01-01T00:00:00.000Z', ['Start Initiative']],
  [null, []],
])('offers a saved brief again, once its company is set up: %s', async (setupCompletedAt, links) => {
  renderScreen(
    <InWorkspace>
      <DiscussionIdeaHandoff discussionId="d1" messageId="m1" content="Berths" savedBriefId="b1" />
    </InWorkspace>,
    { listWorkspaces: [{ ...WORKSPACE, setupCompletedAt }] },
  )
  expect(await screen.findByText(/Initiative brief saved/)).toBeVisible()
  expect(screen.queryAllByRole('link').map(link => link.textContent)).toEqual(links)
  expect(button('Capture opportunity')).toBeVisible()
})

it('keeps an idea with its message while the agent says more and the founder looks elsewhere', async () => {
  const offer = (messageId: string, content: string) =>
    renderScreen(
      <InWorkspace>
        <DiscussionIdeaHandoff discussionId="d1" messageId={messageId} content={content} />
      </InWorkspace>,
      { promoteDiscussionIdea: { destination: 'opportunity', href: '/product/w1' } as never },
    )
  const before = offer('first', 'Berths are hard to find.')
  await before.user.click(await screen.findByRole('button', { name: 'Capture opportunity' }))
  expect(screen.getByRole('textbox', { name: 'Title' })).toHaveFocus()
  await before.user.keyboard('Find a berth')
  await before.user.click(button('Cancel'))
  await before.user.click(button('Draft Initiative brief'))
  expect(screen.getByRole('textbox', { name: 'Title' })).toHaveValue('Find a berth')
  await before.user.click(button('Cancel'))
  await before.user.click(button('Capture opportunity'))
  before.unmount()
  const { user, called } = offer('second', 'Something else.')
  const title = await screen.findByRole('textbox', { name: 'Title' })
  expect(title).toHaveValue('Find a berth')
  expect(title).not.toHaveFocus()
  await user.click(button('Save opportunity'))
  expect(await screen.findByText('Opportunity saved.')).toBeVisible()
  expect(called('promoteDiscussionIdea')[0]?.input).toMatchObject({
    sourceMessageIds: ['first'],
    description: 'Berths are hard to find.',
  })
})
