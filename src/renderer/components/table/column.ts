import type { ReactNode } from 'react'

export interface TableColumn<Row> {
  key: string
  title: string
  /** Figures stand to the right, below one another. */
  numeric?: boolean
  /** In pixels. */
  width?: number
  /** What the column sorts by; without it the heading can't be pressed. */
  value?(row: Row): string | number | null | undefined
  cell(row: Row): ReactNode
}
