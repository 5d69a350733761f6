import { createContext, useContext, useState } from 'react'

interface StreamedRow {
  key: string
  /** Rows leave the page while they are out of sight, so the stream remembers. */
  unfolded: Map<string, boolean>
  /** Keeps the row where it is while the reader changes its height. */
  hold(): void
}

/** The row that a part stands in. */
export const RowContext = createContext<StreamedRow | null>(null)

/** Whether a part of a row is unfolded, and how to change it. What the reader chose outlives a new `initially`. */
export function useUnfolded(part: string, initially = false): [boolean, () => void] {
  const row = useContext(RowContext)
  const name = `${row?.key} ${part}`
  const [open, setOpen] = useState(row?.unfolded.get(name) ?? initially)
  const toggle = () => {
    row?.hold()
    setOpen(!open)
    row?.unfolded.set(name, !open)
  }
  return [open, toggle]
}
