import { useVirtualizer } from '@tanstack/react-virtual'
import { ArrowDown, ArrowUp } from 'lucide-react'
import { useMemo, useRef } from 'react'
import { useArrowGroup } from '../arrow-group.ts'
import { classes } from '../classes.ts'
import edge from '../cut-edge.module.css'
import type { TableColumn } from './column.ts'
import { pressHeading, type Sort, sortRows } from './sort.ts'
import styles from './Table.module.css'

export interface TableProps<Row> {
  label: string
  /** The first one names the row. */
  columns: readonly TableColumn<Row>[]
  /** Already filtered; the table sorts them. */
  rows: readonly Row[]
  rowId(row: Row): string
  /** Keep both in `useVisitState`, so that going back finds them again. Without them the rows stay as they are. */
  sort?: Sort
  onSort?(sort: Sort): void
  currentId?: string | null
  /** With the ids in the order shown, for a drawer that steps through them. */
  onOpen?(row: Row, order: string[]): void
}

const ROW_HEIGHT = 32
const WIDTH = 120
const AS_GIVEN: Sort = { key: '', direction: 1 }
/** Up to here all rows are drawn: the browser's own search finds them. */
const WHOLE = 150

export function Table<Row>(props: TableProps<Row>) {
  const { label, columns, rows, rowId, sort = AS_GIVEN, onSort, currentId, onOpen } = props
  const sorted = useMemo(() => sortRows(rows, columns, sort), [rows, columns, sort])
  const scroller = useRef<HTMLDivElement>(null)
  const group = useArrowGroup<HTMLTableSectionElement>('down')
  const windowed = sorted.length > WHOLE
  const virtual = useVirtualizer({
    count: sorted.length,
    enabled: windowed,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 12,
  })
  const drawn = windowed
    ? virtual.getVirtualItems().map(({ index }) => index)
    : sorted.map((_, index) => index)
  const before = (drawn[0] ?? 0) * ROW_HEIGHT
  const after = (sorted.length - 1 - (drawn.at(-1) ?? -1)) * ROW_HEIGHT
  const width = columns.reduce((sum, column) => sum + (column.width ?? WIDTH), 0)

  return (
    <div className={classes(edge.frame, styles.frame)}>
      <div ref={scroller} className={classes(edge.scroller, styles.scroller)}>
        <table
          aria-label={label}
          aria-rowcount={sorted.length + 1}
          className={styles.table}
          style={{ minWidth: width }}
        >
          <colgroup>
            {/* What is left over goes to the name, not to figures that need no more. */}
            {columns.map((column, place) => (
              <col key={column.key} style={{ width: place > 0 ? (column.width ?? WIDTH) : undefined }} />
            ))}
          </colgroup>
          <thead>
            <tr>
              {columns.map(column => (
                <Heading key={column.key} column={column} sort={sort} onSort={onSort} />
              ))}
            </tr>
          </thead>
          <tbody {...group}>
            {before > 0 && <tr style={{ height: before }} />}
            {drawn.map(index => {
              const row = sorted[index]!
              const id = rowId(row)
              return (
                <tr key={id} aria-rowindex={index + 2} data-current={id === currentId || undefined}>
                  {columns.map((column, place) => (
                    <td key={column.key} data-numeric={column.numeric || undefined}>
                      {place === 0 && onOpen ? (
                        <button
                          type="button"
                          data-stop=""
                          tabIndex={-1}
                          aria-current={id === currentId || undefined}
                          onClick={() => onOpen(row, sorted.map(rowId))}
                        >
                          {column.cell(row)}
                        </button>
                      ) : (
                        column.cell(row)
                      )}
                    </td>
                  ))}
                </tr>
              )
            })}
            {after > 0 && <tr style={{ height: after }} />}
          </tbody>
        </table>
      </div>
    </div>
  )
}

function Heading<Row>({
  column,
  sort,
  onSort,
}: { column: TableColumn<Row>; sort: Sort } & Pick<TableProps<Row>, 'onSort'>) {
  // Above the buttons of each row.
  if (!column.title) return <td />
  const sorted = sort.key === column.key
  const Arrow = sort.direction === 1 ? ArrowUp : ArrowDown
  return (
    <th
      scope="col"
      data-numeric={column.numeric || undefined}
      aria-sort={sorted ? (sort.direction === 1 ? 'ascending' : 'descending') : undefined}
    >
      {column.value && onSort ? (
        <button type="button" onClick={() => onSort(pressHeading(sort, column))}>
          {column.title}
          {sorted && <Arrow size={12} aria-hidden="true" />}
        </button>
      ) : (
        column.title
      )}
    </th>
  )
}
