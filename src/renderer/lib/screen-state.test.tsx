import { act, fireEvent, render, screen } from '@testing-library/react'
import { HashRouter, Link, Route, Routes, useNavigate } from 'react-router'
import { expect, test, vi } from 'vitest'
import { renderScreen } from '../testing/render-screen.tsx'
import { useKeys } from './keys.ts'
import { keyTypedAddresses } from './typed-addresses.ts'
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

test('an address that is typed is a place of its own', async () => {
  const stop = keyTypedAddresses()
  function Search({ name }: { name: string }) {
    const [search, setSearch] = useVisitState('search', '')
    return <input aria-label={name} value={search} onChange={event => setSearch(event.target.value)} />
  }
  const type = (address: string) =>
    act(() => {
      window.location.hash = address
    })
  render(
    <HashRouter>
      <Routes>
        <Route path="/leads" element={<Search key="leads" name="Leads" />} />
        <Route path="/cases" element={<Search key="cases" name="Cases" />} />
        <Route path="*" element={null} />
      </Routes>
    </HashRouter>,
  )
  type('/cases')
  fireEvent.change(await screen.findByLabelText('Cases'), { target: { value: 'ferro' } })
  type('/leads')
  expect(await screen.findByLabelText('Leads')).toHaveValue('')
  act(() => window.history.back())
  expect(await screen.findByLabelText('Cases')).toHaveValue('ferro')
  stop()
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
