import { act, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { renderAccessor } from '../../testing/render-screen.tsx'
import { forgetDrafts } from './draft.ts'
import { useOwnKey } from './own-drafts.ts'
import { recordDrafts, useRecordEditor } from './record-editor.ts'

interface Note {
  revision: number
  title: string
  text: string
}
const notes = recordDrafts<Note>('qv:test-note')
const START: Note = { revision: 0, title: '', text: '' }
const saved = (id: string, document: Note) => ({ id, document })

/** A server with one note, whose answers come when the test lets them. */
function desk(first: Note | null = { revision: 1, title: 'Map', text: 'Old' }) {
  let record = first && saved('a', first)
  const answers: (() => void)[] = []
  const save = vi.fn(async (document: Note, _requestId: string) => {
    await new Promise<void>(resolve => answers.push(resolve))
    if (document.revision !== (record?.document.revision ?? 0)) throw new Error('Changed elsewhere.')
    record = saved('a', { ...document, revision: document.revision + 1 })
    return record
  })
  const open = async (draftId = 'a') => {
    const view = renderAccessor(() => ({
      isOpen: useOwnKey(notes.name)(draftId) !== null,
      ...useRecordEditor({ drafts: notes, draftId, record, start: START, save, fallback: 'Not saved.' }),
    }))
    await waitFor(() => expect(view.result.current.isOpen).toBe(true))
    return view
  }
  return {
    save,
    open,
    answer: () => act(async () => answers.shift()?.()),
    changeElsewhere: (fields: Partial<Note>) => {
      record = saved('a', { ...START, ...record?.document, ...fields })
    },
  }
}
const kept = () => Object.keys(localStorage).filter(key => key.startsWith('qv:test-note'))

it('finds edits again after a restart, and none once the text reads as before', async () => {
  const { open } = desk()
  const first = await open()
  act(() => first.result.current.change({ title: 'Map!' }))
  first.unmount()
  forgetDrafts()
  const { result } = await open()
  expect(result.current).toMatchObject({ isDirty: true, document: { title: 'Map!', text: 'Old' } })
  act(() => result.current.change({ text: 'New' }))
  act(() => result.current.change({ text: 'Old' }))
  expect(result.current.document.title).toBe('Map!')
  act(() => result.current.change({ title: 'Map' }))
  expect(result.current.isDirty).toBe(false)
  expect(kept()).toEqual([])
})

it.each([
  ['goes on', { text: 'More' }, { title: 'Chart', text: 'More' }],
  ['goes back', { title: 'Map' }, { title: 'Map', text: 'Old' }],
])('keeps what is typed during a save when the founder %s', async (_, typed, expected) => {
  const { open, answer, save } = desk()
  const { result } = await open()
  act(() => result.current.change({ title: 'Chart' }))
  act(() => void result.current.save())
  act(() => void result.current.save())
  act(() => result.current.change(typed))
  await answer()
  expect(save).toHaveBeenCalledOnce()
  expect(result.current).toMatchObject({ isDirty: true, newer: null, document: { ...expected, revision: 2 } })
})

it('removes the stored edits after a success, also when their view has closed', async () => {
  const { open, answer } = desk()
  const { result, unmount } = await open()
  act(() => result.current.change({ title: 'Chart' }))
  act(() => void result.current.save())
  unmount()
  expect(kept()).toHaveLength(1)
  const again = await open()
  expect(again.result.current.saving).toBe(true)
  await answer()
  expect(kept()).toEqual([])
  expect(again.result.current).toMatchObject({ saving: false, isDirty: false })
})

it('never saves over a newer version before the founder chose', async () => {
  const { open, answer, changeElsewhere, save } = desk()
  const { result, rerender } = await open()
  act(() => result.current.change({ title: 'Chart' }))
  changeElsewhere({ revision: 5, text: 'By an agent' })
  rerender()
  expect(result.current.newer).toMatchObject({ theirs: { title: 'Map' }, mine: { title: 'Chart' } })
  act(() => void result.current.save())
  await answer()
  expect(result.current).toMatchObject({ error: 'Changed elsewhere.', isDirty: true })
  act(() => result.current.keepMine())
  expect(result.current.newer).toBeNull()
  act(() => void result.current.save())
  await answer()
  expect(save.mock.lastCall?.[0]).toEqual({ revision: 5, title: 'Chart', text: 'By an agent' })
  act(() => result.current.change({ title: 'Plan' }))
  act(() => result.current.takeLatest())
  expect(result.current.document).toMatchObject({ title: 'Chart', revision: 6 })
})

it('goes on from what another action answered, but chooses between no versions for the founder', async () => {
  const { open, changeElsewhere } = desk()
  const { result, rerender } = await open()
  const move = (revision: number, title: string) =>
    act(() => result.current.act(async () => saved('a', { revision, title, text: 'Moved' }), 'Not moved.'))
  act(() => result.current.change({ title: 'Chart' }))
  await move(2, 'Map')
  expect(result.current).toMatchObject({
    newer: null,
    document: { revision: 2, title: 'Chart', text: 'Moved' },
  })
  changeElsewhere({ revision: 3, title: 'By an agent' })
  rerender()
  await move(4, 'By an agent')
  expect(result.current.newer).toMatchObject({ theirs: { title: 'By an agent' }, mine: { title: 'Chart' } })
})

it('creates a record once for all tries, and moves what was typed meanwhile to its own name', async () => {
  const { open, answer, save, changeElsewhere } = desk(null)
  const { result } = await open('new')
  act(() => result.current.change({ title: 'First' }))
  save.mockRejectedValueOnce(new Error('Lost'))
  await act(() => result.current.save())
  act(() => void result.current.save())
  act(() => result.current.change({ text: 'And more' }))
  await answer()
  const [[, one], [, other]] = save.mock.calls as unknown as [[Note, string], [Note, string]]
  expect(one).toBe(other)
  changeElsewhere({})
  expect((await open('a')).result.current.document).toEqual({ revision: 1, title: 'First', text: 'And more' })
  expect(kept()).toHaveLength(1)
})

it('complains of no failed save once the edits are found in the record', async () => {
  const { open, answer, save, changeElsewhere } = desk()
  const { result, rerender } = await open()
  act(() => result.current.change({ title: 'Chart' }))
  save.mockRejectedValueOnce(new Error('No answer.'))
  await act(() => result.current.save())
  expect(result.current).toMatchObject({ error: 'No answer.', isDirty: true })
  changeElsewhere({ revision: 2, title: 'Chart' })
  rerender()
  expect(result.current).toMatchObject({ error: null, isDirty: false })

  act(() => result.current.change({ title: 'Sea chart' }))
  act(() => void result.current.save())
  // The record is read again before the request is given up.
  changeElsewhere({ revision: 3, title: 'Sea chart' })
  rerender()
  await answer()
  expect(result.current).toMatchObject({ error: null, isDirty: false })
})
