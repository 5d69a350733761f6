// What a founder writes to a customer is never lost, never replaced and never sent twice.
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { MemoryRouter } from 'react-router'
import { beforeEach, expect, it } from 'vitest'
import { forgetDrafts, openDraft } from '../../data/drafts/draft.ts'
import { CaseReply } from './CaseReply.tsx'
import type { CaseActionResult } from './case-actions.data.ts'
import { markSending, replyDrafts, settleSending, writeReply } from './reply-draft.ts'
import type { CaseReplyProps } from './use-case-reply.ts'

let key = ''
let made = 0
beforeEach(() => {
  key = `draft-${++made}`
})

const kept = () => openDraft(replyDrafts, key)

function Editor(props: Partial<CaseReplyProps>) {
  return (
    <CaseReply
      draft={null}
      revision={1}
      unconfirmed={null}
      maxLength={100}
      disabledReason={null}
      pending={false}
      actionStates={[]}
      draftKey={key}
      save={async () => ({ workflowRevision: 2, draftEventId: 'd1' })}
      send={answering('succeeded')}
      {...props}
    />
  )
}
const sent = (state: CaseActionResult['state']): CaseActionResult => ({
  state,
  actionId: 'a1',
  draftId: 'd1',
  message: state,
})
const answering =
  (state: CaseActionResult['state']): CaseReplyProps['send'] =>
  async (_text, _revision, onProposed) => {
    onProposed?.({ actionId: 'a1', draftId: 'd1' })
    return sent(state)
  }
const ended = (status: string) => [
  { actionId: 'a1', draftId: 'd1', kind: 'send_reply', status, lastError: null },
]
const field = () => screen.getByRole('textbox', { name: 'Reply draft' }) as HTMLTextAreaElement
const button = (name: string) => screen.getByRole('button', { name })
const agents = (id: string, content: string) => ({ id, content, origin: 'agent' as const })

it('takes the agent’s newer answer only while the founder has not written', async () => {
  const { rerender } = render(<Editor draft={agents('s1', 'First')} />)
  expect(field().value).toBe('First')
  rerender(<Editor draft={agents('s2', 'Second')} />)
  expect(field().value).toBe('Second')
  await userEvent.type(field(), '!')
  rerender(<Editor draft={agents('s3', 'Third')} />)
  expect(field().value).toBe('Second!')
  await userEvent.clear(field())
  expect(field().value).toBe('Third')
  // Whoever emptied it to write something else goes on typing.
  await userEvent.keyboard('No')
  expect(field().value).toBe('No')
  await userEvent.clear(field())
  expect(field().value).toBe('')
})

it('finds the text again after a restart, and asks for a look when the case moved on', async () => {
  const first = render(<Editor />)
  await userEvent.type(field(), 'On its way')
  first.unmount()
  render(<Editor revision={2} />)
  expect(field().value).toBe('On its way')
  expect(button('Send reply')).toBeDisabled()
  await userEvent.click(button('Reviewed latest conversation'))
  await userEvent.click(button('Send reply'))
  await waitFor(() => expect(field().value).toBe(''))
  expect(kept().value).toBeNull()
})

it.each([
  ['Executed', '', 'Reply delivery confirmed by source.'],
  [
    'Superseded',
    'Hello',
    'The case changed before delivery. Review the latest case state before trying again.',
  ],
  ['Failed', 'Hello', 'The source could not deliver this reply.'],
  ['Revising', 'Hello', 'You asked for changes, so this reply was not sent. Review it before trying again.'],
])('stays locked after an unconfirmed sending, until it is %s', async (status, text, notice) => {
  const send = answering('pending')
  const { rerender } = render(<Editor send={send} />)
  await userEvent.type(field(), 'Hello')
  await userEvent.click(button('Send reply'))
  await waitFor(() => expect(kept().value?.pending).toEqual({ actionId: 'a1', draftId: 'd1' }))
  expect(field()).toBeDisabled()
  rerender(<Editor send={send} actionStates={ended(status)} />)
  expect(await screen.findByText(notice)).toBeVisible()
  expect(field()).toBeEnabled()
  expect(field().value).toBe(text)
  expect(kept().value?.text ?? '').toBe(text)
  expect(kept().value?.pending).toBeUndefined()
})

it.each([
  ['source', async () => sent('failed')],
  ['server', () => Promise.reject(new Error('Not connected.'))],
])('lets the founder try again at once what the %s refused', async (_, refuse) => {
  const send: CaseReplyProps['send'] = (_text, revision, _onProposed, onSaved) => {
    onSaved?.(revision + 1)
    return refuse()
  }
  const { rerender } = render(<Editor send={send} />)
  await userEvent.type(field(), 'Hello')
  await userEvent.click(button('Send reply'))
  rerender(<Editor send={send} revision={2} />)
  await waitFor(() => expect(button('Send reply')).toBeEnabled())
  // What somebody else changed is still worth a look.
  rerender(<Editor send={send} revision={3} />)
  expect(button('Reviewed latest conversation')).toBeVisible()
})

it('offers nothing twice after a reload in the middle of a sending', async () => {
  const first = render(
    <Editor
      send={(_text, _revision, onProposed) => {
        onProposed?.({ actionId: 'a1', draftId: 'd1' })
        return new Promise(() => {})
      }}
    />,
  )
  await userEvent.type(field(), 'Hello')
  await userEvent.click(button('Send reply'))
  first.unmount()
  forgetDrafts()
  const { rerender } = render(<Editor />)
  expect(field()).toBeDisabled()
  expect(screen.getByText(/awaiting confirmation/)).toBeVisible()
  rerender(<Editor actionStates={ended('Executed')} />)
  await waitFor(() => expect(field()).toBeEnabled())
  expect(field().value).toBe('')
})

it('spares what another window wrote during a sending', () => {
  const action = { actionId: 'a1', draftId: 'd1' }
  const mine = { text: 'Mine', revision: 1, seedId: null }
  const theirs = { text: 'Theirs', revision: 1, seedId: null }
  const stored = () => JSON.parse(localStorage.getItem(key)!).draft
  // Written in the other window, before and after the mark.
  localStorage.setItem(key, replyDrafts.write(theirs))
  markSending(kept(), mine, action)
  expect(stored()).toEqual({ ...theirs, pending: { ...action, preserveDraft: true } })
  settleSending(kept(), 'a1', true)
  expect(stored()).toEqual(theirs)
  kept().write(mine)
  markSending(kept(), mine, action)
  writeReply(kept(), theirs)
  settleSending(kept(), 'a1', true)
  // Whoever hears of the delivery last takes nothing away.
  settleSending(kept(), 'a1', true)
  expect(stored()).toEqual(theirs)
})

const draft = { text: 'x', revision: 1, seedId: null }
it.each([
  { version: 2, draft },
  { version: 1, draft: { ...draft, revision: -1 } },
  { version: 1, draft: { ...draft, revision: 1.5 } },
  { version: 1, draft: { ...draft, seedId: 4 } },
  { version: 1, draft: { ...draft, pending: { actionId: '', draftId: null } } },
  { version: 1, draft: { ...draft, pending: { actionId: 'a', draftId: null, preserveDraft: 'yes' } } },
])('believes no stored draft such as %j', stored => {
  expect(replyDrafts.read(JSON.stringify(stored))).toBeNull()
})

it('says where a reply is decided whose approval got lost', () => {
  render(<Editor pending actionStates={ended('Pending')} />, { wrapper: MemoryRouter })
  expect(screen.getByRole('link', { name: /Decisions/ })).toHaveAttribute('href', '/decisions')
})
