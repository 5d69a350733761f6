import { fireEvent, screen } from '@testing-library/react'
import { Link, Route, Routes, useNavigate } from 'react-router'
import { expect, test, vi } from 'vitest'
import { renderScreen } from '../testing/render-screen.tsx'
import { useKeys } from './keys.ts'
import { useVisitState } from './visit-state.ts'

test('going back finds a screen as it was left, and a new visit starts anew', async () => {
  function Leads() {
    const [search, setSearch] = useVisitState('search', '')
    return (
      <>
        <input aria-label="Search" value={search} onChange={event => setSearch(event.target.value)} />
        <Link to="/lead">Open</Link>
      </>
    )
  }
  function Lead() {
    const navigate = useNavigate()
    return (
      <>
        <button type="button" onClick={() => navigate(-1)}>
          Back
        </button>
        <Link to="/">Leads</Link>
      </>
    )
  }
  const { user } = renderScreen(
    <Routes>
      <Route path="/" element={<Leads />} />
      <Route path="/lead" element={<Lead />} />
    </Routes>,
  )
  await user.type(screen.getByLabelText('Search'), 'ferro')
  await user.click(screen.getByRole('link', { name: 'Open' }))
  await user.click(screen.getByRole('button', { name: 'Back' }))
  expect(screen.getByLabelText('Search')).toHaveValue('ferro')
  await user.click(screen.getByRole('link', { name: 'Open' }))
  await user.click(screen.getByRole('link', { name: 'Leads' }))
  expect(screen.getByLabelText('Search')).toHaveValue('')
})

test('letters act on a screen, but not in a text, with a modifier or within a composition', () => {
  const next = vi.fn()
  const refuse = vi.fn(() => false)
  function Queue() {
    useKeys({ j: next, a: refuse })
    return <textarea aria-label="Reason" />
  }
  renderScreen(<Queue />)
  expect(fireEvent.keyDown(document.body, { key: 'J' })).toBe(false)
  // A key that meant nothing here passes on.
  expect(fireEvent.keyDown(document.body, { key: 'a' })).toBe(true)
  fireEvent.keyDown(screen.getByLabelText('Reason'), { key: 'j' })
  fireEvent.keyDown(document.body, { key: 'j', ctrlKey: true })
  fireEvent.keyDown(document.body, { key: 'j', isComposing: true })
  expect(next).toHaveBeenCalledOnce()
  expect(refuse).toHaveBeenCalledOnce()
})
