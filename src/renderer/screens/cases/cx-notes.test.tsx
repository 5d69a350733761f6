import type { CxNotesDocument } from '@quorvane/api-server'
import { screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { refusal } from '../../testing/api-stub.ts'
import { renderScreen } from '../../testing/render-screen.tsx'
import { CxNotes } from './CxNotes.tsx'

const notes = (own: Partial<CxNotesDocument> = {}): CxNotesDocument => ({
  id: 'notes-1',
  content: 'Refund.\n',
  revision: 'r1',
  limit: 12,
  ...own,
})
const field = () => screen.getByRole('textbox', { name: 'CX notes' })
const button = (name: string) => screen.getByRole('button', { name })

test('saves only what fits, and shows it without reading again', async () => {
  const { called, user } = renderScreen(<CxNotes />, {
    getCxNotes: notes(),
    saveCxNotes: ({ content }) => notes({ content, revision: 'r2' }),
  })
  expect(await screen.findByRole('link', { name: 'History' })).toHaveAttribute('href', '/artifacts/notes-1')
  await user.click(button('Edit'))
  expect(screen.queryByRole('link', { name: 'History' })).toBeNull()
  for (const [text, isSavable] of [
    ['  ', false],
    ['x'.repeat(12), false],
    ['x'.repeat(11), true],
    [` ${'x'.repeat(11)}  `, true],
  ] as const) {
    await user.clear(field())
    await user.type(field(), text)
    expect([text, (button('Save changes') as HTMLButtonElement).disabled]).toEqual([text, !isSavable])
  }
  expect(screen.getByText('14 / 12')).toBeVisible()
  await user.click(button('Save changes'))
  expect(await screen.findByText('x'.repeat(11))).toBeVisible()
  expect(called('getCxNotes')).toHaveLength(1)
  expect(called('saveCxNotes')[0]!.input).toEqual({
    workspaceSlug: 'northwind',
    content: ` ${'x'.repeat(11)}  `,
    expectedRevision: 'r1',
    reason: 'Edited by the founder',
  })
})

test('a draft outlives the screen and a newer text, until the founder keeps or drops it', async () => {
  let stored = notes({ limit: 100 })
  const answers = {
    getCxNotes: () => stored,
    saveCxNotes: ({ content, expectedRevision }: { content: string; expectedRevision: string }) => {
      if (expectedRevision !== stored.revision) throw refusal('CONFLICT', 'This changed since you opened it.')
      stored = { ...stored, content, revision: 'r3' }
      return stored
    },
  }
  const first = renderScreen(<CxNotes />, answers)
  await first.user.click(await screen.findByRole('button', { name: 'Edit' }))
  await first.user.type(field(), 'Twice.')
  first.unmount()

  const { called, user } = renderScreen(<CxNotes />, answers)
  expect(await screen.findByRole('textbox', { name: 'CX notes' })).toHaveValue('Refund.\nTwice.')
  stored = { ...stored, content: 'No refund.', revision: 'r2' }
  await user.click(button('Save changes'))
  await user.click(await screen.findByRole('button', { name: 'Compare' }))
  expect(screen.getByLabelText('Comparison')).toHaveTextContent('− No refund. + Refund. + Twice.')
  await user.click(button('Keep mine'))
  await screen.findByRole('button', { name: 'Edit' })
  expect(
    called('saveCxNotes').map(({ input }) => (input as { expectedRevision: string }).expectedRevision),
  ).toEqual(['r1', 'r2'])
})

test('a failed read leaves nothing to edit, and is tried again', async () => {
  let fails = true
  const { user } = renderScreen(<CxNotes />, {
    getCxNotes: () => {
      if (fails) throw refusal('INTERNAL_SERVER_ERROR', 'Gone fishing.')
      return notes()
    },
  })
  expect(await screen.findByRole('alert')).toHaveTextContent('Gone fishing.')
  expect(screen.queryByRole('button', { name: 'Edit' })).toBeNull()
  fails = false
  await user.click(button('Retry'))
  await screen.findByRole('button', { name: 'Edit' })
})
