import type { SalesLead, SalesLeadSummary, SalesMove } from '@quorvane/api-server'
import { emptySalesAudience, emptySalesLead } from '@quorvane/operating-contracts'
import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useWorkspaceLive } from '../../data/workspace-live.ts'
import type { ApiInputs } from '../../lib/api.ts'
import { refusal } from '../../testing/api-stub.ts'
import { SALES_PIPELINE, salesLeadSummary, salesOverview, salesRecordDetail } from '../../testing/records.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { Sales } from './Sales.tsx'

const STAGE_AFTER: Partial<Record<SalesMove['type'], Partial<SalesLeadSummary>>> = {
  qualify: { stageId: 'qualified' },
  disqualify: { status: 'lost', lostReasonId: 'not_a_fit' },
}

/** A server that keeps what is moved and saved, and refuses what starts from an older revision. */
function open(route: string, ...leads: SalesLeadSummary[]) {
  const stored = new Map(leads.map(lead => [lead.id, lead]))
  const documentOf = ({ id, note, ...lead }: SalesLeadSummary): SalesLead => ({
    ...emptySalesLead('2026-03-02T12:00:00Z'),
    ...(lead as object),
    notes: note,
  })
  const keep = (id: string, expected: number | undefined, change: Partial<SalesLeadSummary>) => {
    const lead = stored.get(id)!
    if (lead.revision !== expected) throw refusal('CONFLICT', 'This changed elsewhere.')
    const next = { ...lead, ...change, revision: expected + 1 }
    stored.set(id, next)
    return { id, document: documentOf(next) }
  }
  const view = renderScreen(
    <Sales />,
    {
      listSalesRecords: () => salesOverview({ leads: [...stored.values()] }),
      getSalesRecord: (input: unknown) => {
        const { recordId } = input as { recordId: string }
        return salesRecordDetail({ id: recordId, document: documentOf(stored.get(recordId)!) })
      },
      listMissionBoard: [],
      sendSalesMessage: () => null as never,
      moveSalesLead: (input: unknown) => {
        const { recordId, expectedRevision, event } = input as ApiInputs['moveSalesLead']
        const to = event.type === 'move' ? { stageId: event.stageId } : STAGE_AFTER[event.type]!
        return keep(recordId, expectedRevision, to)
      },
      saveSalesRecord: (input: unknown) => {
        const { recordId, expectedRevision, document } = input as ApiInputs['saveSalesRecord']
        const { title, notes } = document as SalesLead
        if (recordId) return keep(recordId, expectedRevision, { title, note: notes })
        const made = salesLeadSummary({ id: 'made', title })
        stored.set('made', made)
        return { id: 'made', document: documentOf(made) }
      },
    },
    { route, path: route.startsWith('/sales/') ? '/sales/:recordId' : '/sales' },
  )
  return { ...view, stored }
}

const drawer = (name: string) => screen.findByRole('dialog', { name })

test('on the day of a call the list names the call, unless they wrote since', async () => {
  const answered = { stageId: 'replied', lastReply: 'Thursday at ten?', agreedStep: 'Call at ten' }
  const leads = [true, false].map(unansweredReply =>
    salesLeadSummary({ id: `${unansweredReply}`, ...answered, sentAt: ['2026-03-01'], unansweredReply }),
  )
  open('/sales', ...leads)
  expect(await screen.findByText(/^Call at ten · Answered .* · Thursday at ten\?$/)).toBeVisible()
  expect(screen.getByText('Thursday at ten?')).toBeVisible()
})

test('deciding on a lead leads on to the next one of the list that it was opened from', async () => {
  const finds = ['Ada', 'Bea', 'Cleo'].map(title => salesLeadSummary({ id: title, title }))
  const { user, address } = open('/sales', ...finds)
  await user.click(await screen.findByRole('button', { name: /Ada/ }))
  await user.click(within(await drawer('Ada')).getByRole('button', { name: 'Qualify' }))
  expect(await drawer('Bea')).toHaveTextContent('2 of 3')
  await user.keyboard('j')
  await user.click(within(await drawer('Cleo')).getByRole('button', { name: 'Disqualify' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(address()).toBe('/sales')
})

test('pressing another lead beside the drawer opens that one', async () => {
  const leads = ['Ada', 'Bea'].map(title => salesLeadSummary({ id: title, title }))
  const { user } = open('/sales', ...leads)
  await user.click(await screen.findByRole('button', { name: /Ada/ }))
  await drawer('Ada')
  await user.click(screen.getByRole('button', { name: /Bea/ }))
  expect(await drawer('Bea')).toHaveTextContent('2 of 2')
  await act(() => new Promise(resolve => setTimeout(resolve)))
  expect(await drawer('Bea')).toBeVisible()
  await user.click(screen.getByRole('heading', { name: 'Sales Studio' }))
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a late answer leads nobody back who went on by himself', async () => {
  const leads = ['Ada', 'Bea', 'Cleo'].map(title => salesLeadSummary({ id: title, title }))
  let answer = () => {}
  const { user, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview({ leads }),
      getSalesRecord: () => null as never,
      moveSalesLead: () =>
        new Promise(resolve => {
          answer = () => resolve({ id: 'Ada', document: emptySalesLead('2026-03-02T12:00:00Z') } as never)
        }) as never,
    },
    { route: '/sales', path: '/sales' },
  )
  await user.click(await screen.findByRole('button', { name: /Ada/ }))
  await user.click(within(await drawer('Ada')).getByRole('button', { name: 'Qualify' }))
  await user.keyboard('j')
  await user.click(within(await drawer('Bea')).getByRole('button', { name: 'Next lead' }))
  await drawer('Cleo')
  const reads = called('listSalesRecords').length
  answer()
  await waitFor(() => expect(called('listSalesRecords').length).toBeGreaterThan(reads))
  await act(async () => {})
  expect(await drawer('Cleo')).toBeVisible()
})

test('a refused decision keeps the lead open and says why', async () => {
  const { user, stored } = open('/sales?lead=a', salesLeadSummary({ id: 'a', title: 'Ada' }))
  const shown = await drawer('Ada')
  await waitFor(() => expect(within(shown).queryByText('Loading lead…')).toBeNull())
  stored.set('a', salesLeadSummary({ id: 'a', title: 'Ada', revision: 9 }))
  await user.click(within(shown).getByRole('button', { name: 'Qualify' }))
  expect(await within(shown).findByRole('alert')).toHaveTextContent('This changed elsewhere.')
})

test.each(['replied', 'won'])('who answered once %s is written to from the drawer', async stageId => {
  const lead = salesLeadSummary({ id: 'a', title: 'Ada', stageId, unansweredReply: true })
  const { unmount } = open('/sales?lead=a', lead)
  const link = await screen.findByRole('link', { name: 'Write a message' })
  unmount()
  const { user } = open(link.getAttribute('href')!, lead)
  const message = await screen.findByRole('textbox', { name: 'Message' })
  expect(message).toHaveFocus()
  expect(screen.getByRole('button', { name: 'Send' })).toBeDisabled()
  // Who only looked has nothing to save.
  expect(screen.getByRole('button', { name: 'Save' })).toBeDisabled()
  await user.keyboard('Hello Ada')
  expect(message).toHaveValue('Hello Ada')
  expect(screen.getByRole('button', { name: 'Save' })).toBeEnabled()
})

test('leads to what a lead answered, not past it to the letter that was drafted before', async () => {
  const show = vi.spyOn(Element.prototype, 'scrollIntoView')
  const at = '2026-03-01T12:00:00Z'
  const activities = (['draft', 'reply'] as const).map(kind => ({ id: kind, kind, text: `A ${kind}`, at }))
  const lead = salesLeadSummary({ id: 'a', stageId: 'replied', unansweredReply: true, lastReply: 'A reply' })
  const document: SalesLead = { ...emptySalesLead(at), stageId: 'replied', activities }
  const { queryClient } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview({ leads: [lead] }),
      getSalesRecord: () => salesRecordDetail({ id: 'a', document }),
    },
    { route: '/sales?lead=a', path: '/sales' },
  )
  await screen.findByText('A draft')
  const shown = () => (show.mock.contexts as Element[]).map(one => one.textContent)
  expect(shown()).toEqual(['Latest replyA reply'])
  // They write again while the founder reads the letter.
  document.activities = [...activities, { id: 'more', kind: 'reply', text: 'Sorry, no!', at }]
  await act(() => queryClient.invalidateQueries())
  await waitFor(() => expect(shown()).toEqual(['Latest replyA reply', 'Latest replyA reply\n\nSorry, no!']))
})

test('who was written to shows it, and the way to the next message stands before everything else', async () => {
  const at = '2026-03-01T12:00:00Z'
  const sent = { id: 's', kind: 'sent' as const, subject: 'Berths', text: 'Hello', at }
  const replies = ['Gladly', 'How much?'].map(text => ({ id: text, kind: 'reply' as const, text, at }))
  const lead = salesLeadSummary({ id: 'a', title: 'Ada', stageId: 'replied', lastReply: 'How much?' })
  const document = { ...emptySalesLead(at), title: 'Ada', stageId: 'replied', activities: [sent, ...replies] }
  renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview({ leads: [lead] }),
      getSalesRecord: salesRecordDetail({ id: 'a', document }),
    },
    { route: '/sales?lead=a', path: '/sales' },
  )
  const write = await screen.findByRole('link', { name: 'Write a message' })
  expect(screen.getByText(/^Sent .* · Berths$/)).toBeVisible()
  const reply = within(await drawer('Ada')).getByText(/^Gladly\s+How much\?$/)
  expect(write.compareDocumentPosition(reply)).toBe(Node.DOCUMENT_POSITION_FOLLOWING)
})

test('a letter that is ready can be changed, and says to whom it went once it is sent', async () => {
  const mailbox = { sendAvailable: true, syncAvailable: false, reason: null, sender: 'ada@example.com' }
  const leads = ['Ada', 'Bea'].map(title =>
    salesLeadSummary({ id: title, title, stageId: 'qualified', email: `${title}@b.example` }),
  )
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at: '2026-03-02T12:00:00Z' }
  const document = { ...emptySalesLead(draft.at), revision: 1, activities: [draft] }
  const record = { ...salesRecordDetail({ id: 'Ada', document }), emailCapability: mailbox }
  const answers = {
    listSalesRecords: salesOverview({ leads, emailCapability: mailbox }),
    listMissionBoard: [],
    getSalesRecord: record,
    sendSalesDraftEmail: { record: { id: 'Ada', document } },
  }
  const { user, unmount } = renderScreen(<Sales />, answers, { route: '/sales', path: '/sales' })
  await user.click(await screen.findByRole('button', { name: /Ada/ }))
  const edit = (await screen.findByRole('link', { name: 'Edit' })).getAttribute('href')!
  await user.click(screen.getByRole('button', { name: 'Send' }))
  await drawer('Bea')
  expect(screen.getByText('Sent to Ada@b.example')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Previous lead' }))
  expect(screen.queryByText(/^Sent to/)).toBeNull()
  await user.click(screen.getByRole('button', { name: 'Next lead' }))
  await user.click(await screen.findByRole('button', { name: 'Send' }))
  // The last one leaves the list alone.
  expect(await screen.findByText('Sent to Bea@b.example')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Board' }))
  expect(screen.queryByText(/^Sent to/)).toBeNull()
  unmount()
  renderScreen(<Sales />, answers, { route: edit, path: '/sales/:recordId' })
  expect(await screen.findByRole('textbox', { name: 'Subject' })).toHaveFocus()
})

test('only the message that stands in the drawer is sent', async () => {
  const mailbox = { sendAvailable: true, syncAvailable: false, reason: null, sender: 'ada@example.com' }
  const lead = salesLeadSummary({ id: 'a', title: 'Ada', stageId: 'qualified', email: 'a@b.example' })
  const draft = { id: 'd', kind: 'draft' as const, text: 'Seen', at: '2026-03-02T12:00:00Z' }
  const document = { ...emptySalesLead(draft.at), revision: 1, activities: [draft] }
  const { user, called } = renderScreen(
    <Sales />,
    {
      // An agent wrote another draft, which only the list has heard of.
      listSalesRecords: salesOverview({ leads: [{ ...lead, revision: 2 }], emailCapability: mailbox }),
      getSalesRecord: { ...salesRecordDetail({ id: 'a', document }), emailCapability: mailbox },
      sendSalesDraftEmail: () => {
        throw refusal('CONFLICT', 'This changed elsewhere.')
      },
    },
    { route: '/sales?lead=a', path: '/sales' },
  )
  await user.click(await screen.findByRole('button', { name: 'Send' }))
  expect(called('sendSalesDraftEmail')).toMatchObject([{ input: { expectedRevision: 1 } }])
})

test('what is written while a message goes out stays, on top of what the sending changed', async () => {
  const lead = salesLeadSummary({ id: 'a', title: 'Ada', email: 'a@b.example' })
  const mailbox = { sendAvailable: true, syncAvailable: false, reason: null, sender: 'ada@example.com' }
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at: '2026-03-02T12:00:00Z' }
  const document: SalesLead = { ...emptySalesLead(draft.at), title: 'Ada', revision: 1, email: lead.email }
  let answer = () => {}
  const sent = new Promise<void>(resolve => {
    answer = resolve
  })
  const { user, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview({ leads: [lead], emailCapability: mailbox }),
      listMissionBoard: [],
      getSalesRecord: {
        ...salesRecordDetail({ id: 'a', document: { ...document, activities: [draft] } }),
        emailCapability: mailbox,
      },
      sendSalesDraftEmail: async () => {
        await sent
        const activities = [{ ...draft, kind: 'sent' as const }]
        return { record: { id: 'a', document: { ...document, revision: 3, activities } } }
      },
      saveSalesRecord: () => {
        throw refusal('CONFLICT', 'Not now.')
      },
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  const message = within(await screen.findByRole('region', { name: 'Draft' }))
  await user.click(message.getByRole('button', { name: 'Send' }))
  await user.type(screen.getByRole('textbox', { name: 'Name' }), '!')
  await act(async () => answer())
  await waitFor(() => expect(screen.queryByRole('textbox', { name: 'Subject' })).toBeNull())
  expect(screen.getByRole('textbox', { name: 'Name' })).toHaveValue('Ada!')
  await user.click(screen.getByRole('button', { name: 'Save' }))
  expect(called('saveSalesRecord')).toMatchObject([
    { input: { expectedRevision: 3, document: { title: 'Ada!', activities: [{ kind: 'sent' }] } } },
  ])
})

test('a direct message goes to whom its row names, and to nobody whose handle isn’t saved', async () => {
  const at = '2026-03-02T12:00:00Z'
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at }
  const handles = [
    { platform: 'x', handle: '@ada' },
    { platform: 'instagram', handle: 'bea' },
  ]
  const document = { ...emptySalesLead(at), title: 'Ada', revision: 1, activities: [draft], handles }
  const { user, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview({}),
      listMissionBoard: [],
      getSalesRecord: salesRecordDetail({ id: 'a', document }),
      getLeadChannels: {
        channels: [
          { channel: 'x', handle: '@ada', open: true, to: '@ada', reason: null },
          { channel: 'instagram', handle: 'bea', open: true, to: 'Cleo', reason: null },
        ],
      },
      sendSalesDraftMessage: { record: { id: 'a', document } },
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  await user.click(await screen.findByRole('button', { name: 'Send on Instagram' }))
  expect(screen.getByText('Goes to Cleo, not to bea.')).toBeVisible()
  expect(called('sendSalesDraftMessage')).toMatchObject([
    { input: { input: { platform: 'instagram', to: 'Cleo' } } },
  ])

  await user.click(screen.getByRole('button', { name: 'Remove X handle' }))
  await user.click(screen.getByRole('combobox', { name: 'Network' }))
  await user.click(await screen.findByRole('option', { name: 'X' }))
  await user.type(screen.getByRole('textbox', { name: 'Handle' }), '@dora{Enter}')
  expect(screen.getByText('X · @dora')).toBeVisible()
  expect(screen.getByRole('button', { name: 'Send on X' })).toBeDisabled()
  expect(screen.getByRole('button', { name: 'Send on Instagram' })).toBeEnabled()
})

test('a handle that was changed elsewhere is written to once the network has answered for it', async () => {
  const at = '2026-03-02T12:00:00Z'
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at }
  let saved = { revision: 1, handle: 'ada' }
  let network = Promise.resolve()
  const record = () => {
    const { revision, handle } = saved
    const handles = [{ platform: 'x', handle }]
    return {
      id: 'a',
      document: { ...emptySalesLead(at), title: 'Ada', revision, activities: [draft], handles },
    }
  }
  function Followed() {
    useWorkspaceLive()
    return <Sales />
  }
  const { user, called, stream } = renderScreen(
    <Followed />,
    {
      listSalesRecords: salesOverview({}),
      listMissionBoard: [],
      getSalesRecord: () => salesRecordDetail(record()),
      async getLeadChannels() {
        const { handle } = saved
        await network
        return { channels: [{ channel: 'x', handle, open: true, to: handle, reason: null }] }
      },
      sendSalesDraftMessage: () => ({ record: record() }),
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  const send = await screen.findByRole('button', { name: 'Send on X' })
  let answer = () => {}
  network = new Promise(resolve => (answer = resolve))
  saved = { revision: 2, handle: 'bo' }
  act(() =>
    stream('onWorkspaceUpdate').emit({ id: '1', data: { entity: 'sales', id: 'a', missionId: null } }),
  )
  await screen.findByText('X · bo')
  expect(screen.queryByText(/^Goes to/)).toBeNull()
  expect(send).toBeDisabled()

  answer()
  await waitFor(() => expect(send).toBeEnabled())
  await user.click(send)
  expect(called('sendSalesDraftMessage')).toMatchObject([{ input: { input: { to: 'bo' } } }])
})

test('the founder sees and ends the doubt about a message whose sending was not confirmed', async () => {
  const show = vi.spyOn(Element.prototype, 'scrollIntoView')
  const at = '2026-03-02T12:00:00Z'
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at }
  const doubtful = { ...draft, sendingSince: at, unconfirmedExecutionId: 'e' }
  const document: SalesLead = { ...emptySalesLead(at), title: 'Ada', revision: 4, activities: [doubtful] }
  let stored = document
  const { user, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview(),
      listMissionBoard: [],
      getSalesRecord: () => salesRecordDetail({ id: 'a', document: stored }),
      resolveWorkspaceOperation: () => {
        stored = { ...document, revision: 5, activities: [{ ...draft, kind: 'sent' }] }
        return undefined as never
      },
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  const yes = await screen.findByRole('button', { name: 'It happened' })
  expect((show.mock.contexts as Element[]).some(one => one.contains(yes))).toBe(true)
  await user.click(yes)
  expect(await screen.findByText('No draft')).toBeVisible()
  expect(called('resolveWorkspaceOperation')).toMatchObject([{ input: { executionId: 'e', applied: true } }])
})

test.each([
  ['beside the list', '/sales?lead=a', '/sales'],
  ['on its own page', '/sales/a', '/sales/:recordId'],
])('once a doubt about a lead’s message is settled, nothing speaks of it %s', async (_where, route, path) => {
  const at = '2026-03-02T12:00:00Z'
  const mailbox = { sendAvailable: true, syncAvailable: false, reason: null, sender: 'ada@example.com' }
  const lead = salesLeadSummary({ id: 'a', title: 'Ada', stageId: 'qualified', email: 'a@b.example' })
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at, subject: '' }
  const { email, stageId } = lead
  let document: SalesLead = { ...emptySalesLead(at), email, stageId, revision: 1, activities: [draft] }
  const { user } = renderScreen(
    <Sales />,
    {
      listSalesRecords: () => salesOverview({ leads: [lead], emailCapability: mailbox }),
      listMissionBoard: [],
      getSalesRecord: () => ({ ...salesRecordDetail({ id: 'a', document }), emailCapability: mailbox }),
      sendSalesDraftEmail: () => {
        const doubtful = { ...draft, sendingSince: at, unconfirmedExecutionId: 'e' }
        document = { ...document, revision: 3, activities: [doubtful] }
        throw refusal('CONFLICT', 'Nobody knows yet.', undefined, '/sales/a')
      },
      resolveWorkspaceOperation: () => {
        document = { ...document, revision: 4, activities: [draft] }
        return undefined as never
      },
    },
    { route, path },
  )
  await user.click(await screen.findByRole('button', { name: 'Send' }))
  await user.click(await screen.findByRole('button', { name: 'It did not' }))
  await waitFor(() => expect(screen.queryByText(/not confirmed/)).toBeNull())
  expect(screen.queryByRole('alert')).toBeNull()
  expect(screen.getByRole('button', { name: 'Send' })).toBeEnabled()
})

test('a message that is still going out is no doubtful one', async () => {
  const at = '2026-03-02T12:00:00Z'
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at, sendingSince: at }
  const document: SalesLead = { ...emptySalesLead(at), title: 'Ada', revision: 4, activities: [draft] }
  renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview(),
      listMissionBoard: [],
      getSalesRecord: salesRecordDetail({ id: 'a', document }),
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  expect(await screen.findByText(/^On its way since/)).toBeVisible()
  expect(screen.queryByText(/not confirmed/)).toBeNull()
})

test('a card goes to another stage, and returns when that is refused', async () => {
  const { stored } = open('/sales?tab=board', salesLeadSummary({ id: 'a', title: 'Ada' }))
  const column = (name: string) => screen.getByRole('region', { name: new RegExp(`^${name}`) })
  const drag = (card: HTMLElement, to: string) => {
    fireEvent.dragStart(card, { dataTransfer: { setData: () => {} } })
    fireEvent.drop(column(to))
  }
  drag(await screen.findByRole('button', { name: /Ada/ }), 'Replied')
  expect(within(column('Replied')).getByRole('button')).toBeVisible()
  await waitFor(() => expect(stored.get('a')?.stageId).toBe('replied'))
  stored.set('a', { ...stored.get('a')!, revision: 9 })
  drag(screen.getByRole('button', { name: /Ada/ }), 'Won')
  expect(await screen.findByRole('alert')).toHaveTextContent('This changed elsewhere.')
  expect(within(column('Replied')).getByRole('button')).toBeVisible()
})

test('edits stay beside a newer revision, and links wait for them', async () => {
  const lead = salesLeadSummary({ id: 'a', title: 'Ada' })
  const { user, stored, queryClient, address } = open('/sales/a', lead)
  const name = () => screen.getByRole('textbox', { name: 'Name' })
  await screen.findByRole('textbox', { name: 'Name' })
  await user.type(name(), '!')
  stored.set('a', { ...lead, title: 'Adele', revision: 2 })
  await act(() => queryClient.invalidateQueries())
  expect(await screen.findByText(/^Newer saved revision available/)).toBeVisible()
  expect(name()).toHaveValue('Ada!')
  await user.click(screen.getByRole('button', { name: 'Save' }))
  expect(await screen.findByRole('alert')).toHaveTextContent('This changed elsewhere.')

  await user.click(screen.getByRole('link', { name: 'Back to Sales Studio' }))
  expect(address()).toBe('/sales/a')
  await user.click(screen.getByRole('button', { name: 'Keep editing' }))
  await user.click(screen.getByRole('button', { name: 'Load saved revision' }))
  expect(name()).toHaveValue('Adele')
  await user.click(screen.getByRole('link', { name: 'Back to Sales Studio' }))
  expect(address()).toBe('/sales')
})

test('nothing of a lead is saved while one of its fields is marked as invalid', async () => {
  const document: SalesLead = { ...emptySalesLead('2026-03-02T12:00:00Z'), title: 'Ada', revision: 1 }
  const { user, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview(),
      listMissionBoard: [],
      getSalesRecord: salesRecordDetail({ id: 'a', document }),
      saveSalesRecord: ({ document: saved }) => ({ id: 'a', document: { ...saved, revision: 2 } }) as never,
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  const email = await screen.findByRole('textbox', { name: 'Email' })
  const amount = screen.getByRole('spinbutton', { name: 'Amount' })
  const save = () => user.click(screen.getByRole('button', { name: 'Save' }))
  await user.type(email, 'not a mail')
  await save()
  await user.clear(email)
  await user.type(email, 'ada@example.com')
  await user.type(amount, '1,250')
  await save()
  expect(amount).toHaveFocus()
  expect(called('saveSalesRecord')).toEqual([])
  await user.clear(amount)
  await user.type(amount, '1250')
  await user.type(screen.getByRole('textbox', { name: 'Website' }), 'havn.example')
  await save()
  expect(called('saveSalesRecord')).toMatchObject([
    {
      input: {
        document: { email: 'ada@example.com', valueCents: 125_000, website: 'https://havn.example' },
      },
    },
  ])
})

test('what founder and agent wrote on a lead at once is saved together', async () => {
  const at = '2026-03-02T12:00:00Z'
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at, subject: 'Berths' }
  let document: SalesLead = { ...emptySalesLead(at), title: 'Ada', revision: 1, activities: [draft] }
  const { user, called, queryClient } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview(),
      listMissionBoard: [],
      getSalesRecord: () => salesRecordDetail({ id: 'a', document }),
      saveSalesRecord: ({ document: saved }) => ({ id: 'a', document: { ...saved, revision: 3 } }) as never,
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  await user.type(await screen.findByRole('textbox', { name: 'Activity text' }), 'Met at the fair')
  await user.click(screen.getByRole('button', { name: 'Add to lead' }))
  await user.type(screen.getByRole('textbox', { name: 'Subject' }), '!')
  const found = { id: 'n', kind: 'note' as const, text: 'Found by the agent', at }
  document = { ...document, revision: 2, nextStep: 'Call', activities: [found, draft] }
  await act(() => queryClient.invalidateQueries())
  await user.click(await screen.findByRole('button', { name: 'Keep mine' }))
  await user.click(screen.getByRole('button', { name: 'Save' }))
  const activities = [
    { text: 'Hello', subject: 'Berths!' },
    { text: 'Met at the fair' },
    { text: 'Found by the agent' },
  ]
  expect(called('saveSalesRecord')).toMatchObject([
    { input: { expectedRevision: 2, document: { nextStep: 'Call', activities } } },
  ])
})

test('words typed into a draft stay when its saved version is sent elsewhere', async () => {
  const at = '2026-03-02T12:00:00Z'
  const draft = { id: 'd', kind: 'draft' as const, text: 'Hello', at, subject: 'Berths' }
  let document: SalesLead = { ...emptySalesLead(at), title: 'Ada', revision: 1, activities: [draft] }
  const { user, called, queryClient } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview(),
      listMissionBoard: [],
      getSalesRecord: () => salesRecordDetail({ id: 'a', document }),
      saveSalesRecord: ({ document: saved }) => ({ id: 'a', document: { ...saved, revision: 4 } }) as never,
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  await user.type(await screen.findByRole('textbox', { name: 'Subject' }), ' in July')
  document = { ...document, revision: 3, activities: [{ ...draft, kind: 'sent' }] }
  await act(() => queryClient.invalidateQueries())
  await user.click(await screen.findByRole('button', { name: 'Keep mine' }))
  expect(screen.getByRole('textbox', { name: 'Subject' })).toHaveValue('Berths in July')
  expect(screen.getByText('Sent · Berths')).toBeVisible()
  await user.click(screen.getByRole('button', { name: 'Save' }))
  const activities = [
    { id: 'd', kind: 'sent', subject: 'Berths' },
    { kind: 'draft', subject: 'Berths in July' },
  ]
  expect(called('saveSalesRecord')).toMatchObject([
    { input: { expectedRevision: 3, document: { activities } } },
  ])
})

test('a message that the agent writes takes the place of one that the founder hasn’t begun', async () => {
  const at = '2026-03-02T12:00:00Z'
  let document: SalesLead = { ...emptySalesLead(at), title: 'Ada', revision: 1 }
  const { user, queryClient } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview(),
      listMissionBoard: [],
      getSalesRecord: () => salesRecordDetail({ id: 'a', document }),
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  await user.click(await screen.findByRole('button', { name: 'Write draft' }))
  const written = { id: 'd', kind: 'draft' as const, text: 'Hello', at, subject: 'Berths' }
  document = { ...document, revision: 2, activities: [written] }
  await act(() => queryClient.invalidateQueries())
  await waitFor(() => expect(screen.getByRole('textbox', { name: 'Subject' })).toHaveValue('Berths'))
  expect(screen.queryByText(/^Newer saved revision/)).toBeNull()
})

test('a new lead needs a name, and then has a page of its own', async () => {
  const { user, address, called } = open('/sales/new')
  await user.click(await screen.findByRole('button', { name: 'Create lead' }))
  expect(screen.getByRole('alert')).toHaveTextContent('Give this lead a name before saving.')
  expect(called('saveSalesRecord')).toEqual([])
  await user.type(screen.getByRole('textbox', { name: 'Name' }), ' Ada ')
  await user.type(screen.getByRole('textbox', { name: 'Activity text' }), 'Met at')
  await user.click(screen.getByRole('button', { name: 'Create lead' }))
  await waitFor(() => expect(address()).toBe('/sales/made'))
  expect(await screen.findByRole('complementary', { name: 'Sales agent room' })).toBeVisible()
  expect(screen.getByRole('heading', { name: 'Ada' })).toBeVisible()
  expect(screen.getByRole('textbox', { name: 'Activity text' })).toHaveValue('Met at')
})

test('a new lead waits for the handle that was typed and not added', async () => {
  const { user, called } = open('/sales/new')
  await user.type(await screen.findByRole('textbox', { name: 'Name' }), 'Ada')
  await user.click(screen.getByRole('combobox', { name: 'Network' }))
  await user.click(await screen.findByRole('option', { name: 'Instagram' }))
  await user.type(screen.getByRole('textbox', { name: 'Handle' }), '@ada')
  await user.click(screen.getByRole('button', { name: 'Create lead' }))
  expect(called('saveSalesRecord')).toEqual([])
  await user.click(screen.getByRole('button', { name: 'Add' }))
  await user.click(screen.getByRole('button', { name: 'Create lead' }))
  const handles = [{ platform: 'instagram', handle: '@ada' }]
  await waitFor(() => expect(called('saveSalesRecord')).toMatchObject([{ input: { document: { handles } } }]))
})

test('a new audience says at its own address why its research didn’t start', async () => {
  const document = { ...emptySalesAudience(), title: 'Marinas', revision: 1 }
  const { user, address, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview({}),
      listMissionBoard: [],
      saveSalesRecord: { id: 'made', document } as never,
      getSalesRecord: salesRecordDetail({ id: 'made', document }),
      sendSalesMessage: () => {
        throw refusal('CONFLICT', 'No device is connected.')
      },
    },
    { route: '/sales/new?kind=audience', path: '/sales/:recordId' },
  )
  await waitFor(() => expect(called('listSalesRecords')).not.toEqual([]))
  await user.type(screen.getByRole('textbox', { name: 'Name' }), 'Marinas')
  await user.click(screen.getByRole('button', { name: 'Save and start research' }))
  expect(await screen.findByText('No device is connected.')).toBeVisible()
  expect(address()).toBe('/sales/made')
})

test('a double-click has an audience worked once', async () => {
  const document = { ...emptySalesAudience(), title: 'Marinas', revision: 1 }
  const { user, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview({}),
      listMissionBoard: [],
      getSalesRecord: salesRecordDetail({ id: 'marinas', document }),
      sendSalesMessage: () => null as never,
    },
    { route: '/sales/marinas', path: '/sales/:recordId' },
  )
  const start = await screen.findByRole('button', { name: 'Save and start research' })
  await user.click(start)
  await waitFor(() => expect(start).not.toHaveAttribute('aria-busy'))
  await act(async () => fireEvent.click(start, { detail: 2 }))
  expect(called('sendSalesMessage')).toHaveLength(1)
})

test('the won stage stays last, and half a goal is refused', async () => {
  const { user } = open('/sales/pipeline', salesLeadSummary())
  await user.click(await screen.findByRole('button', { name: 'Add stage' }))
  expect(screen.getByRole('textbox', { name: 'Stage 5 name' })).toHaveValue('New stage')
  expect(screen.getByRole('textbox', { name: 'Stage 6 name' })).toHaveValue('Won')
  await user.type(screen.getByRole('textbox', { name: 'Goal label' }), 'Berths')
  await user.click(screen.getByRole('button', { name: 'Save' }))
  expect(screen.getByRole('alert')).toHaveTextContent('A goal needs a label and a target.')
})

test('a goal that nothing counts toward says what does', async () => {
  const goal = { label: 'Paying museums', target: 20 }
  const pipeline = { id: 'pipeline-1', document: { ...SALES_PIPELINE, goal } }
  const shown = async (outcome: number | null) => {
    const leads = [salesLeadSummary({ id: 'a', stageId: 'won', outcome })]
    const answers = { listSalesRecords: salesOverview({ leads, pipeline }), listMissionBoard: [] }
    const { unmount } = renderScreen(<Sales />, answers, { route: '/sales?tab=insights', path: '/sales' })
    await screen.findByText('Paying museums')
    const hint = screen.queryByText(/stands under “Paying museums” on each lead/)
    unmount()
    return hint !== null
  }
  expect([await shown(null), await shown(1)]).toEqual([true, false])
})

test('edits of the pipeline survive leaving it, until they are discarded', async () => {
  const first = open('/sales/pipeline', salesLeadSummary())
  const name = () => screen.findByRole('textbox', { name: 'Stage 4 name' })
  await first.user.type(await name(), ' call')
  const typed = (await name()).getAttribute('value')
  first.unmount()
  const { user } = open('/sales/pipeline', salesLeadSummary())
  expect(await name()).toHaveValue(typed)
  await user.click(screen.getByRole('button', { name: 'Discard changes' }))
  expect(await name()).not.toHaveValue(typed)
})

test('replies are looked for once a visit, and a lost mailbox leads to its settings', async () => {
  const mailbox = { sendAvailable: true, syncAvailable: true, reason: null, sender: 'ada@example.com' }
  const { called, user } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview({ emailCapability: mailbox }),
      syncSalesReplies: () => {
        throw refusal('PRECONDITION_FAILED', 'Gmail refused the app password.')
      },
    },
    { route: '/sales', path: '/sales' },
  )
  expect(await screen.findByText('Gmail refused the app password.')).toBeVisible()
  expect(screen.getByRole('link', { name: 'Connect Gmail' })).toHaveAttribute(
    'href',
    '/settings/integrations?open=gmail',
  )
  await user.click(screen.getByRole('button', { name: 'Board' }))
  expect(called('syncSalesReplies')).toHaveLength(1)
})

test('without a mailbox the way to one stands there, and nothing looks for replies', async () => {
  const { called } = renderScreen(<Sales />, { listSalesRecords: salesOverview() }, { route: '/sales' })
  expect(
    await screen.findByText(/^Connect Gmail in Settings → Integrations to send messages and/),
  ).toBeVisible()
  expect(screen.getByRole('button', { name: 'Sync replies' })).toBeDisabled()
  expect(called('syncSalesReplies')).toEqual([])
})

test('a lead is lost only once its reason was confirmed', async () => {
  const at = '2026-03-02T12:00:00Z'
  const document: SalesLead = { ...emptySalesLead(at), title: 'Ada', revision: 1 }
  const { user, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview(),
      listMissionBoard: [],
      getSalesRecord: salesRecordDetail({ id: 'a', document }),
      moveSalesLead: { id: 'a', document: { ...document, revision: 2, status: 'lost' } } as never,
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  await user.click(await screen.findByRole('button', { name: 'Mark lost' }))
  const panel = within(screen.getByRole('group', { name: 'Mark lost' }))
  expect(panel.getByRole('button', { name: 'Confirm lost' })).toBeDisabled()
  await user.click(panel.getByRole('combobox', { name: 'Lost reason' }))
  await user.click(screen.getAllByRole('option')[0]!)
  expect(called('moveSalesLead')).toEqual([])
  await user.click(panel.getByRole('button', { name: 'Confirm lost' }))
  expect(called('moveSalesLead')).toMatchObject([{ input: { event: { type: 'lost' } } }])
  await waitFor(() => expect(screen.queryByRole('group', { name: 'Mark lost' })).toBeNull())
})

test('an audience is filed under a category in use, or under any other', async () => {
  const filed = { ...emptySalesAudience(), title: 'Marinas', category: 'Harbours' }
  const { user, called } = renderScreen(
    <Sales />,
    { listSalesRecords: salesOverview({ audiences: [{ id: 'm', document: filed }] }), listMissionBoard: [] },
    { route: '/sales/new?kind=audience', path: '/sales/:recordId' },
  )
  await waitFor(() => expect(called('listSalesRecords')).not.toEqual([]))
  const category = screen.getByRole('combobox', { name: 'Category' })
  await user.click(category)
  expect(await screen.findByRole('option', { name: 'Harbours' })).toBeVisible()
  await user.keyboard('{ArrowDown}{Enter}')
  expect(category).toHaveValue('Harbours')
  await user.type(category, ' abroad')
  expect(category).toHaveValue('Harbours abroad')
  expect(screen.queryByRole('option')).toBeNull()
})

test('the next words to the agent can be written while a message goes out', async () => {
  const document = { ...emptySalesAudience(), title: 'Marinas', revision: 1 }
  let answer = () => {}
  const { user, called } = renderScreen(
    <Sales />,
    {
      listSalesRecords: salesOverview(),
      listMissionBoard: [],
      getSalesRecord: salesRecordDetail({ id: 'a', document }),
      sendSalesMessage: () =>
        new Promise(resolve => {
          answer = () => resolve(null)
        }) as never,
    },
    { route: '/sales/a', path: '/sales/:recordId' },
  )
  const message = await screen.findByRole('textbox', { name: 'Message Sales agent' })
  await user.type(message, 'Find marinas')
  await user.click(screen.getByRole('button', { name: 'Send to Sales agent' }))
  await user.type(message, ' in Sweden')
  await waitFor(() => expect(called('sendSalesMessage')).toHaveLength(1))
  await act(async () => answer())
  await waitFor(() => expect(screen.getByRole('button', { name: 'Send to Sales agent' })).toBeEnabled())
  expect(message).toHaveValue('Find marinas in Sweden')
})

test('the agent is told something only after what the founder changed of the lead is saved', async () => {
  const { user, called } = open('/sales/a', salesLeadSummary({ id: 'a', title: 'Ada' }))
  await user.type(await screen.findByRole('textbox', { name: 'Name' }), ' Berg')
  const email = screen.getByRole('textbox', { name: 'Email' })
  const tell = async (times: number) => {
    await user.type(screen.getByRole('textbox', { name: 'Message Sales agent' }), 'Write the offer')
    await user.click(screen.getByRole('button', { name: 'Send to Sales agent' }))
    await waitFor(() => expect(called('sendSalesMessage')).toHaveLength(times))
  }
  await user.clear(email)
  await user.type(email, 'not a mail')
  await tell(1)
  expect(called('saveSalesRecord')).toEqual([])
  await user.clear(email)
  await tell(2)
  expect(called('saveSalesRecord')).toMatchObject([{ input: { document: { title: 'Ada Berg' } } }])
  expect(screen.getByRole('button', { name: 'Save' })).toBeDisabled()
})
