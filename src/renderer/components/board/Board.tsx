import { type DragEvent, type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { Link } from 'react-router'
import { useOneStop } from '../arrow-group.ts'
import { classes } from '../classes.ts'
import edge from '../cut-edge.module.css'
import { useGradualLength } from '../gradual-length.ts'
import styles from './Board.module.css'
import { boardStep } from './board-keys.ts'

export interface BoardColumn<Item> {
  id: string
  title: string
  items: readonly Item[]
}

export interface BoardProps<Item> {
  label: string
  columns: readonly BoardColumn<Item>[]
  itemId(item: Item): string
  /** Where a card leads; with `onOpen` it opens here instead. */
  to?(item: Item): string
  onOpen?(item: Item): void
  card(item: Item): ReactNode
  currentId?: string | null
  /** Cards can be dragged, or sent on by Shift with an arrow, once this is given. */
  onMove?(item: Item, columnId: string): void
  movable?(item: Item): boolean
}

/** Columns that scroll by themselves. The arrows go from card to card, also to the next column. */
export function Board<Item>(props: BoardProps<Item>) {
  const { label, columns, itemId, onMove, movable = () => true } = props
  const dragged = useRef<Item | null>(null)
  const [over, setOver] = useState<string | null>(null)
  const moved = useRef<string | null>(null)
  const stop = useOneStop<HTMLDivElement>()

  function drop(event: DragEvent, column: BoardColumn<Item>) {
    event.preventDefault()
    setOver(null)
    const item = dragged.current
    dragged.current = null
    if (item && !column.items.includes(item)) onMove?.(item, column.id)
  }

  function onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
    const step = boardStep(event, event.currentTarget)
    if (!step) return
    event.preventDefault()
    if (step.kind === 'focus') return step.card.focus()
    const item = columns.flatMap(column => column.items).find(each => itemId(each) === step.id)
    if (!item || !onMove || !movable(item)) return
    moved.current = step.id
    onMove(item, step.column)
  }

  return (
    <div className={classes(edge.frame, styles.frame)}>
      {/* biome-ignore lint/a11y/useSemanticElements: a group of columns, not of fields */}
      <div
        role="group"
        aria-label={label}
        className={classes(edge.scroller, styles.board)}
        onKeyDown={onKeyDown}
        {...stop}
      >
        {columns.map(column => (
          <Column
            key={column.id}
            column={column}
            board={props}
            over={over === column.id}
            // A card sent on by key takes the focus along.
            arrived={moved}
            onDrag={item => {
              dragged.current = item
            }}
            drag={
              onMove && {
                onDragEnter: () => setOver(column.id),
                onDragOver: event => event.preventDefault(),
                onDragLeave: event => {
                  if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(null)
                },
                onDrop: event => drop(event, column),
              }
            }
          />
        ))}
      </div>
    </div>
  )
}

interface ColumnProps<Item> {
  column: BoardColumn<Item>
  board: BoardProps<Item>
  over: boolean
  arrived: { current: string | null }
  onDrag(item: Item): void
  drag?: Partial<
    Record<'onDragEnter' | 'onDragOver' | 'onDragLeave' | 'onDrop', (event: DragEvent<HTMLElement>) => void>
  >
}

function Column<Item>({ column, board, over, arrived, onDrag, drag }: ColumnProps<Item>) {
  const { itemId, to, onOpen, card, currentId, onMove, movable = () => true } = board
  const heading = useId()
  const drawn = useGradualLength(column.items.length)
  return (
    <section
      aria-labelledby={heading}
      data-column={column.id}
      data-over={over || undefined}
      className={styles.column}
      {...drag}
    >
      <h2 id={heading}>
        {column.title} <span>{column.items.length}</span>
      </h2>
      <ul>
        {column.items.slice(0, drawn).map(item => {
          const id = itemId(item)
          const canMove = Boolean(onMove) && movable(item)
          const shared = {
            'data-card': id,
            'data-stop': '',
            tabIndex: -1,
            className: styles.card,
            draggable: canMove,
            'aria-current': id === currentId || undefined,
            'aria-keyshortcuts': canMove ? 'Shift+ArrowLeft Shift+ArrowRight' : undefined,
            onDragStart: (event: DragEvent) => {
              event.dataTransfer.setData('text/plain', id)
              event.dataTransfer.effectAllowed = 'move'
              onDrag(item)
            },
            ref: (element: HTMLElement | null) => {
              if (!element || arrived.current !== id) return
              arrived.current = null
              element.focus()
            },
          }
          return (
            <li key={id}>
              {to && !onOpen ? (
                <Link to={to(item)} {...shared}>
                  {card(item)}
                </Link>
              ) : (
                <button type="button" {...shared} onClick={() => onOpen?.(item)}>
                  {card(item)}
                </button>
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
