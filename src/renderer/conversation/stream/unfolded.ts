import { createContext, useContext, useState } from 'react'

/** The row that a part stands in. Rows leave the page while they are out of sight, so the stream remembers. */
export const RowContext = createContext<{ key: string; unfolded: Set<string> } | null>(null)

/** Whether a part of a row is unfolded, and how to change it. */
export function useUnfolded(part: string): [boolean, () => void] {
  const row = useContext(RowContext)
  const name = `${row?.key} ${part}`
  const [open, setOpen] = useState(row?.unfolded.has(name) ?? false)
  const toggle = () => {
    setOpen(!open)
    if (open) row?.unfolded.delete(name)
    else row?.unfolded.add(name)
  }
  return [open, toggle]
}
