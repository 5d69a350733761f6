import { act, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { lazy, Suspense } from 'react'
import { HashRouter, Link, Route, Routes } from 'react-router'
import { expect, it } from 'vitest'
import { useLeadOn } from './scope.ts'

it.each([
  ['stays there while the next screen still loads', true, '#/next'],
  ['is led on when they waited', false, '#/saved'],
])('a founder who gets a late answer %s', async (_, leaves, hash) => {
  window.location.hash = '#/'
  let answer = () => {}
  const answered = new Promise<void>(resolve => (answer = resolve))
  const Next = lazy(() => new Promise<never>(() => {}))
  function Form() {
    const leadOn = useLeadOn()
    async function save() {
      const goOn = leadOn()
      await answered
      goOn('/saved')
    }
    return (
      <>
        <button type="button" onClick={save}>
          Save
        </button>
        <Link to="/next">Next</Link>
      </>
    )
  }
  render(
    <HashRouter>
      <Suspense>
        <Routes>
          <Route path="/" element={<Form />} />
          <Route path="/next" element={<Next />} />
          <Route path="/saved" element="Saved" />
        </Routes>
      </Suspense>
    </HashRouter>,
  )
  await userEvent.click(screen.getByRole('button', { name: 'Save' }))
  if (leaves) await userEvent.click(screen.getByRole('link', { name: 'Next' }))
  await act(async () => answer())
  expect(window.location.hash).toBe(hash)
})
