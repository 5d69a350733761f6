import type { TableColumn } from './column.ts'

export interface Sort {
  key: string
  direction: 1 | -1
}

type SortedBy<Row> = Pick<TableColumn<Row>, 'key' | 'numeric' | 'value'>

const isNone = (value: unknown) => value === null || value === undefined

/** Rows without a value stand last in either direction; equals keep their order. */
export function sortRows<Row>(rows: readonly Row[], columns: readonly SortedBy<Row>[], sort: Sort): Row[] {
  // The column may have been removed since it was chosen.
  const value = (columns.find(column => column.key === sort.key) ?? columns[0])?.value
  if (!value) return [...rows]
  return rows
    .map(row => ({ row, by: value(row) }))
    .sort((a, b) => {
      if (isNone(a.by) || isNone(b.by)) return Number(isNone(a.by)) - Number(isNone(b.by))
      const order =
        typeof a.by === 'number' && typeof b.by === 'number'
          ? a.by - b.by
          : String(a.by).localeCompare(String(b.by))
      return order * sort.direction
    })
    .map(({ row }) => row)
}

/** A second press turns the order round; figures start with the highest, words with A. */
export const pressHeading = (sort: Sort, column: SortedBy<never>): Sort =>
  sort.key === column.key
    ? { key: sort.key, direction: sort.direction === 1 ? -1 : 1 }
    : { key: column.key, direction: column.numeric ? -1 : 1 }
