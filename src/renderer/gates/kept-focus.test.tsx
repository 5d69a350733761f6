import { render, screen, waitFor } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useKeptFocus } from './kept-focus.ts'

function Room({ asks }: { asks: boolean }) {
  useKeptFocus()
  return (
    <main>
      <section aria-label="Foot">
        <div style={asks ? undefined : { display: 'none' }}>
          <div>{asks && <button type="button">Allow</button>}</div>
        </div>
      </section>
    </main>
  )
}

it('moves the focus out of what hides itself once its last question is answered', async () => {
  const { rerender } = render(<Room asks />)
  screen.getByRole('button').focus()
  rerender(<Room asks={false} />)
  await waitFor(() => expect(screen.getByRole('region', { name: 'Foot' })).toHaveFocus())
})
