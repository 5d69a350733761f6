import type { InboxReplyOutcome, InboxThreadView } from '@quorvane/api-server'
import { act, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { forgetDrafts } from '../../../data/drafts/draft.ts'
import { useWorkspaceLive } from '../../../data/workspace-live.ts'
import type { ApiInputs } from '../../../lib/api.ts'
import { renderScreen } from '../../../testing/render-screen.tsx'
import { InboxThreadRoom } from './InboxThreadRoom.tsx'

const comment = {
  id: 'c1',
  own: false,
  authorName: '',
  authorHandle: 'per.holm',
  createdAt: '2026-03-01T10:00:00Z',
  hidden: false,
  text: 'Is there room?',
  canReply: true,
  canHide: true,
  canPrivateReply: true,
  replies: [],
}
const VIEW: InboxThreadView = {
  thread: {
    id: 't1',
    kind: 'comments',
    state: 'open',
    participant: '',
    platform: 'instagram',
    accountLabel: '@havn',
    draft: null,
    draftRevision: 1,
    suggested: null,
    why: null,
    sending: null,
    leadId: null,
    caseId: null,
  },
  post: 'The season opens.',
  messages: null,
  comments: [comment],
  mention: null,
  limit: null,
  connected: true,
  fault: null,
  unconfirmed: [],
}

/** A server that keeps what it is told, as far as one thread needs it. */
function open(
  given: Partial<InboxThreadView['thread']> = {},
  outcome: InboxReplyOutcome['status'] | Promise<never> = 'sent',
) {
  const state = { thread: { ...VIEW.thread, ...given }, outcome, limit: VIEW.limit }
  const sent: ApiInputs['sendInboxReply']['input'][] = []
  const saved: ApiInputs['saveInboxDraft']['input'][] = []
  const answer = async () => ({ status: await state.outcome, reason: 'Not now.' })
  const shown = renderScreen(
    <InboxThreadRoom />,
    {
      getInboxThread: () => ({ ...VIEW, thread: state.thread, limit: state.limit }),
      listInbox: { items: [], accounts: [], errors: [], waiting: 0, connected: true },
      saveInboxDraft: ({ input }: ApiInputs['saveInboxDraft']) => {
        saved.push(input)
        return { draftRevision: input.expectedRevision + 1 }
      },
      sendInboxReply: ({ input }: ApiInputs['sendInboxReply']) => {
        sent.push(input)
        return answer()
      },
      sendInboxPrivateReply: answer,
    },
    { route: '/growth/inbox/t1', path: '/growth/inbox/:threadId' },
  )
  const draft = (text: string, target: string | null = null) => {
    const { draftRevision } = state.thread
    state.thread = { ...state.thread, draft: { text, target }, draftRevision: draftRevision + 1 }
    return shown.queryClient.invalidateQueries()
  }
  return { ...shown, state, sent, saved, draft }
}
const field = () => screen.findByRole('textbox', { name: 'Reply' })
const press = (name: string) => screen.findByRole('button', { name })

test('what was written in time stays to be taken along once the network takes no answer any more', async () => {
  const { user, state, queryClient } = open()
  await user.type(await field(), 'Yes, two berths.')
  state.limit = 'Instagram takes answers for a day only. Answer there.'
  await queryClient.invalidateQueries()
  expect(await screen.findByText(/Answer there/)).toBeVisible()
  expect(await field()).toHaveValue('Yes, two berths.')
  expect(await field()).toHaveAttribute('readonly')
  expect(screen.queryByRole('button', { name: 'Send' })).toBeNull()
})

test('an open thread is read again only for what was written there', async () => {
  function Followed() {
    useWorkspaceLive()
    return <InboxThreadRoom />
  }
  const { called, stream } = renderScreen(
    <Followed />,
    { getInboxThread: VIEW },
    { route: '/growth/inbox/t1', path: '/growth/inbox/:threadId' },
  )
  await field()
  const readsAfter = async (id: string) => {
    const data = { entity: 'inbox_thread', id, missionId: null }
    await act(async () => stream('onWorkspaceUpdate').emit({ id: '1', data }))
    return called('getInboxThread').length
  }
  expect(await readsAfter('t2')).toBe(1)
  expect(await readsAfter('t1')).toBe(2)
})

test('a delivered reply leaves the field, a refused one stays', async () => {
  const { user, state, sent } = open({}, 'refused')
  await user.type(await field(), ' Yes. ')
  await user.click(await press('Send'))
  expect(await screen.findByText('Not now.')).toBeVisible()
  expect(await field()).toHaveValue(' Yes. ')
  state.outcome = 'sent'
  await user.click(await press('Send'))
  await waitFor(async () => expect(await field()).toHaveValue(''))
  expect(sent).toMatchObject([{ text: 'Yes.', target: null, expectedRevision: 1 }, { text: 'Yes.' }])
})

test.each([
  ['once it had arrived', 3, ''],
  ['unless it never arrived', 1, 'Yes.'],
])('a reload while a reply goes out doesn’t offer it again, %s', async (_, draftRevision, left) => {
  const { user, state, sent, unmount } = open()
  state.outcome = new Promise<never>(() => {})
  await user.type(await field(), 'Yes.')
  await user.click(await press('Send'))
  await waitFor(() => expect(sent).toHaveLength(1))
  unmount()
  forgetDrafts()
  open({ draftRevision })
  expect(await field()).toHaveValue(left)
})

test('whoever answers a comment or the post writes at once', async () => {
  const { user, sent } = open()
  await user.click(await press('Reply'))
  await user.keyboard('Yes')
  await user.click(await press('Reply to the post'))
  await user.keyboard(', two')
  await user.click(await press('Reply'))
  await user.keyboard(' berths.')
  await user.click(await press('Send'))
  await waitFor(() => expect(sent).toMatchObject([{ text: 'Yes, two berths.', target: 'c1' }]))
})

test('a private reply keeps its box until it was taken', async () => {
  const { user, state } = open({}, 'refused')
  await user.click(await press('Private reply'))
  await user.keyboard('Call us')
  // Put away and taken out again.
  await user.dblClick(await press('Private reply'))
  await user.click(await press('Send privately'))
  expect(await screen.findByText('Not now.')).toBeVisible()
  expect(screen.getByRole('textbox', { name: 'Private reply' })).toHaveValue('Call us')
  state.outcome = 'unconfirmed'
  await user.click(await press('Send privately'))
  await waitFor(() => expect(screen.queryByRole('textbox', { name: 'Private reply' })).toBeNull())
})

test('a private reply that waited is written anew in its box', async () => {
  const { user, unmount } = open()
  await user.click(await press('Private reply'))
  const box = () => screen.findByRole('textbox', { name: 'Private reply' })
  await user.type(await box(), 'Call us')
  unmount()
  open()
  await user.clear(await box())
  await user.type(await box(), 'Write to us')
  expect(await box()).toHaveValue('Write to us')
})

test('a draft that waits shows the comment that it answers, among however many', async () => {
  const show = vi.spyOn(Element.prototype, 'scrollIntoView')
  open({ draft: { text: 'One', target: 'c1' } })
  await field()
  expect((show.mock.contexts as Element[]).map(one => one.textContent)).toEqual([comment.text])
})

test('a draft that arrives takes an untouched field, and waits beside the founder’s words', async () => {
  const { user, draft, saved, sent } = open({ draft: { text: 'One', target: null } })
  expect(await field()).toHaveValue('One')
  await draft('Two')
  await waitFor(async () => expect(await field()).toHaveValue('Two'))
  await user.type(await field(), ' mine')
  await draft('Three', 'c1')
  await user.click(await press('Use the new draft'))
  expect(await field()).toHaveValue('Three')
  expect(await screen.findByText(/Replying to per.holm/)).toBeVisible()
  expect(saved).toEqual([])
  await user.click(await press('Send'))
  await waitFor(() => expect(sent).toMatchObject([{ text: 'Three', target: 'c1' }]))
})

test('leaving the field saves it as it was typed, unless a press decides what becomes of it', async () => {
  const { user, saved } = open()
  await user.type(await field(), 'Perhaps ')
  await user.click(await press('Done'))
  expect(saved).toEqual([])
  await user.click(await field())
  await user.click(screen.getByText('The season opens.'))
  await waitFor(() => expect(saved).toMatchObject([{ text: 'Perhaps ', expectedRevision: 1 }]))
  expect(await field()).toHaveValue('Perhaps ')
})

test.each([
  [true, ['Send again', 'Discard']],
  [false, ['Discard']],
])(
  'an unconfirmed reply can be sent again only while it counts as the same (%s)',
  async (canRepeat, shown) => {
    open({ draft: { text: 'Yes', target: null }, sending: { isUnderWay: false, canRepeat } })
    expect(await field()).toHaveAttribute('readonly')
    const names = screen.getAllByRole('button').map(button => button.textContent)
    expect(names).toEqual(expect.arrayContaining(shown))
    expect(names.includes('Send again')).toBe(canRepeat)
  },
)
