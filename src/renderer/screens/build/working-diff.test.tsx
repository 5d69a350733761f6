import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { WorkingDiff } from './WorkingDiff.tsx'
import { diffLooks } from './working-diff.ts'

const HEAD = ['diff --git a/a.md b/a.md', '--- a/a.md', '+++ b/a.md', '@@ -1 +1,2 @@']

test('tells lines that were added from the names of a file', () => {
  const lines = [...HEAD, '+++ mine', '--- yours', ' same', ...HEAD, '?? new.txt']
  const head = ['file', 'plain', 'plain', 'place']
  expect(diffLooks(lines)).toEqual([...head, 'added', 'removed', 'plain', ...head, 'place'])
})

test('a long one waits for a press, so that it hides no reply', async () => {
  const added = Array.from({ length: 40 }, (_, line) => `+line ${line}`)
  render(<WorkingDiff diff={[...HEAD, ...added].join('\n')} />)
  expect(screen.queryByText('+line 1')).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: /1 file · \+40 −0/ }))
  expect(screen.getByText('+line 1')).toBeVisible()
})

const file = (name: string) => HEAD.map(line => line.replaceAll('a.md', name)).concat('+mine', '-yours')

test('many files stand one below the other, each with its own lines', async () => {
  const lines = [
    ...file('one.ts'),
    ...file('two.ts'),
    ...file('three.ts'),
    '?? x.png',
    '?? y.png',
    '… the rest',
  ]
  render(<WorkingDiff diff={lines.join('\n')} />)
  await userEvent.click(screen.getByRole('button', { name: /5 files · \+3 −3/ }))
  expect(screen.getByText('… the rest')).toBeVisible()
  expect(screen.queryByText('+mine')).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: 'two.ts +1 −1' }))
  expect(screen.getAllByText('+mine')).toHaveLength(1)
  await userEvent.click(screen.getByRole('button', { name: 'More new files 2' }))
  expect(screen.getByText('?? y.png')).toBeVisible()
})

test('a file stays open while the agent changes others above it', async () => {
  const kept = [...file('link.ts'), ...file('link.ts'), ...file('two.ts'), ...file('three.ts')]
  const { rerender } = render(<WorkingDiff diff={kept.join('\n')} />)
  await userEvent.click(screen.getByRole('button', { name: /3 files/ }))
  await userEvent.click(screen.getByRole('button', { name: 'two.ts +1 −1' }))
  rerender(<WorkingDiff diff={[...file('a.ts'), ...kept].join('\n')} />)
  expect(screen.getByRole('button', { name: 'two.ts +1 −1', expanded: true })).toBeVisible()
  expect(screen.getAllByText('+mine')).toHaveLength(1)
})

test('says of a file that was too long to show whole that there is more', async () => {
  render(
    <WorkingDiff
      diff={[...HEAD, '+mine', '\\ The rest of this file is too long to show here.'].join('\n')}
    />,
  )
  expect(screen.getByRole('button', { name: 'a.md +1 −0 and more' })).toBeVisible()
})
