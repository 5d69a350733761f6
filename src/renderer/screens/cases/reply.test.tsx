// What a founder writes to a customer is never lost, never replaced and never sent twice.
import { render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useSyncExternalStore } from 'react'
import { beforeEach, expect, it } from 'vitest'
import { CaseReply } from './CaseReply.tsx'
import type { CaseActionResult } from './case-actions.data.ts'
import { type ReplyDraft, readReplyDraft, validatedReplyDraft, writeReplyDraft } from './reply-draft-cache.ts'
import type { CaseReplyProps } from './use-case-reply.ts'

let key = ''
let made = 0
beforeEach(() => {
  key = `draft-${++made}`
})

const listeners = new Set<() => void>()
const cacheDraft: CaseReplyProps['cacheDraft'] = (value, generation) => {
  const written = writeReplyDraft(key, value, generation)
  for (const listener of listeners) listener()
  return written
}

function Editor(props: Partial<CaseReplyProps>) {
  const cachedDraft = useSyncExternalStore(
    listener => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    () => readReplyDraft(key).draft,
  )
  return (
    <CaseReply
      draft={null}
      revision={1}
      maxLength={100}
      disabledReason={null}
      pending={false}
      actionStates={[]}
      cachedDraft={cachedDraft}
      cacheDraft={cacheDraft}
      save={async () => ({ workflowRevision: 2, draftEventId: 'd1' })}
      send={async () => sent('succeeded')}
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
  expect(readReplyDraft(key).draft).toBeNull()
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
  const send = async () => sent('pending')
  const { rerender } = render(<Editor send={send} />)
  await userEvent.type(field(), 'Hello')
  await userEvent.click(button('Send reply'))
  await waitFor(() => expect(readReplyDraft(key).draft?.pending).toEqual({ actionId: 'a1', draftId: 'd1' }))
  expect(field()).toBeDisabled()
  rerender(<Editor send={send} actionStates={ended(status)} />)
  expect(await screen.findByText(notice)).toBeVisible()
  expect(field()).toBeEnabled()
  expect(field().value).toBe(text)
  expect(readReplyDraft(key).draft?.text ?? '').toBe(text)
  expect(readReplyDraft(key).draft?.pending).toBeUndefined()
})

it('keeps what another window wrote during a sending, and marks it', () => {
  const written = writeReplyDraft(key, { text: 'Mine', revision: 1, seedId: null })
  writeReplyDraft(key, { text: 'Theirs', revision: 1, seedId: null })
  expect(writeReplyDraft(key, null, written)).toBeUndefined()
  const pending = { actionId: 'a1', draftId: 'd1' }
  writeReplyDraft(key, { text: 'Mine', revision: 1, seedId: null, pending }, written)
  expect(readReplyDraft(key).draft).toEqual({
    text: 'Theirs',
    revision: 1,
    seedId: null,
    pending: { ...pending, preserveDraft: true },
  })
})

const draft: ReplyDraft = { text: 'x', revision: 1, seedId: null }
it.each([
  { ...draft, revision: -1 },
  { ...draft, revision: 1.5 },
  { ...draft, seedId: 4 },
  { ...draft, pending: { actionId: '', draftId: null } },
  { ...draft, pending: { actionId: 'a', draftId: null, preserveDraft: 'yes' } },
])('believes no stored draft such as %j', stored => {
  expect(validatedReplyDraft(stored)).toBeNull()
})
