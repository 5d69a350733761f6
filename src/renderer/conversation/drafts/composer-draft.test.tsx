import { act, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { forgetDrafts } from '../../data/drafts/draft.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { renderAccessor, WORKSPACE } from '../../testing/render-screen.tsx'
import { useComposerDraft } from './composer-draft.ts'

const KEY = `qv-composer-draft:v1:["${WORKSPACE.id}","build","b1"]`
const stored = () =>
  JSON.parse(localStorage.getItem(KEY) ?? 'null') as { text: string; revision: string } | null

async function open(initial?: string) {
  const opened = renderAccessor(() => ({
    ...useComposerDraft('build', 'b1', initial),
    workspace: useWorkspace(),
  }))
  // Until the workspace is known nothing is stored.
  await waitFor(() => expect(opened.result.current.workspace).not.toBeNull())
  return opened.result
}

/** What another window does to the storage that both share. */
function elsewhere(text: string | null) {
  const record = { version: 1, revision: crypto.randomUUID(), text }
  if (text === null) localStorage.clear()
  else localStorage.setItem(KEY, JSON.stringify(record))
  const event = new StorageEvent('storage', { key: text === null ? null : KEY, storageArea: localStorage })
  act(() => void window.dispatchEvent(event))
}

it('is one text for every composer of a conversation, and outlives them', async () => {
  const [room, drawer] = [await open(), await open()]
  act(() => room.current.setValue('Go on'))
  act(() => drawer.current.setValue(text => `${text} with the map`))
  expect(room.current.value).toBe('Go on with the map')
  forgetDrafts()
  expect((await open('Initial')).current.value).toBe('Go on with the map')
})

it('follows other windows', async () => {
  const draft = await open()
  act(() => draft.current.setValue('Mine'))
  elsewhere('Theirs')
  expect(draft.current.value).toBe('Theirs')
  elsewhere(null)
  expect(draft.current.value).toBe('')
})

it('clears what was sent, and nothing that was typed since', async () => {
  const draft = await open()
  const send = () => draft.current.capture()
  act(() => draft.current.setValue('One'))
  let sent = send()
  act(() => draft.current.setValue('One!'))
  act(() => sent.clearIfUnchanged())
  expect(draft.current.value).toBe('One!')
  sent = send()
  // Typed in another window, whose event has not come yet; even the same words count as new.
  localStorage.setItem(KEY, JSON.stringify({ version: 1, revision: 'other', text: 'One!' }))
  act(() => sent.clearIfUnchanged())
  expect(draft.current.value).toBe('One!')
  sent = send()
  act(() => sent.clearIfUnchanged())
  expect(draft.current.value).toBe('')
  expect(stored()).toMatchObject({ text: '' })
})

it.each([
  '{"version":2,"revision":"a","text":"x"}',
  'not json',
  '{"version":1,"revision":"","text":"x"}',
  '7',
])('leaves %s alone, and starts with the initial text', async value => {
  localStorage.setItem(KEY, value)
  expect((await open('Initial')).current.value).toBe('Initial')
  expect(localStorage.getItem(KEY)).toBe(value)
})

it('goes on in memory while storage is full', async () => {
  const draft = await open()
  act(() => draft.current.setValue('Stored'))
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError')
  })
  act(() => draft.current.setValue('Stored and more'))
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key: KEY, storageArea: localStorage })))
  expect(draft.current.value).toBe('Stored and more')
  full.mockRestore()
  act(() => draft.current.setValue('Stored again'))
  expect(stored()).toMatchObject({ text: 'Stored again' })
})
