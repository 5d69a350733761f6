import { createContext, useContext, useState } from 'react'

/** The row that a part stands in. Rows leave the page while they are out of sight, so the stream remembers. */
export const RowContext = createContext<{ key: string; unfolded: Map<string, boolean> } | null>(null)

/** Whether a part of a row is unfolded, and how to change it. What the reader chose outlives a new `initially`. */
export function useUnfolded(part: string, initially = false): [boolean, () => void] {
  const row = useContext(RowContext)
  const name = `${row?.key} ${part}`
  const [open, setOpen] = useState(row?.unfolded.get(name) ?? initially)
  const toggle = () => {
    setOpen(!open)
    row?.unfolded.set(name, !open)
  }
  return [open, toggle]
}
