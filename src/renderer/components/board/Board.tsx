import {
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type ReactNode,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react'
import { Link } from 'react-router'
import { isPlain } from '../../lib/keys.ts'
import { useOneStop } from '../arrow-group.ts'
import { classes } from '../classes.ts'
import edge from '../cut-edge.module.css'
import { useGradualLength } from '../gradual-length.ts'
import styles from './Board.module.css'
import { boardStep } from './board-keys.ts'

export interface BoardColumn<Item> {
  id: string
  title: string
  /** Before the title: the column's icon. */
  lead?: ReactNode
  items: readonly Item[]
}

export interface BoardProps<Item> {
  label: string
  columns: readonly BoardColumn<Item>[]
  itemId(item: Item): string
  /** Where a card leads; with `onOpen` as well, a plain press opens it here. */
  to?(item: Item): string
  onOpen?(item: Item): void
  /** Defined outside the screen's component, it draws only the cards that changed. */
  card(item: Item): ReactNode
  currentId?: string | null
  /** Cards can be dragged, or sent on by Shift with an arrow, once this is given. */
  onMove?(item: Item, columnId: string): void
  movable?(item: Item): boolean
}

const idOf = (event: { target: EventTarget }) =>
  (event.target as Element).closest<HTMLElement>('[data-card]')?.dataset.card

/** Columns that scroll by themselves. The arrows go from card to card, also to the next column. */
export function Board<Item>(props: BoardProps<Item>) {
  const { label, columns, itemId, to, onOpen, card, currentId, onMove, movable = () => true } = props
  const dragged = useRef<string | null>(null)
  const [over, setOver] = useState<string | null>(null)
  const sent = useRef<string | null>(null)
  const { ref, onFocus } = useOneStop<HTMLDivElement>()
  const find = (id: string | null | undefined) =>
    columns.flatMap(column => column.items).find(item => itemId(item) === id)

  // A card sent on by key takes the focus along.
  useEffect(() => {
    const arrived =
      sent.current && ref.current?.querySelector<HTMLElement>(`[data-card="${CSS.escape(sent.current)}"]`)
    if (arrived && document.activeElement === document.body) arrived.focus()
  })

  function onClick(event: MouseEvent) {
    const item = find(idOf(event))
    if (!item || !onOpen || !isPlain(event)) return
    event.preventDefault()
    onOpen(item)
  }
  function onDragStart(event: DragEvent) {
    const id = idOf(event)
    if (!id) return
    dragged.current = id
    event.dataTransfer.setData('text/plain', id)
    event.dataTransfer.effectAllowed = 'move'
  }
  function drop(event: DragEvent, column: BoardColumn<Item>) {
    event.preventDefault()
    setOver(null)
    const item = find(dragged.current)
    dragged.current = null
    if (item && !column.items.includes(item)) onMove?.(item, column.id)
  }
  function onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
    sent.current = null
    const step = boardStep(event, event.currentTarget)
    if (!step) return
    event.preventDefault()
    if (step.kind === 'focus') return step.card.focus()
    const item = find(step.id)
    if (!item || !onMove || !movable(item)) return
    sent.current = step.id
    onMove(item, step.column)
  }

  return (
    <div className={classes(edge.frame, styles.frame)}>
      {/* biome-ignore lint/a11y/useSemanticElements: a group of columns, not of fields */}
      <div
        ref={ref}
        role="group"
        aria-label={label}
        className={classes(edge.scroller, styles.board)}
        onFocus={onFocus}
        onKeyDown={onKeyDown}
        onClickCapture={onClick}
        onDragStart={onDragStart}
        onDragEnd={() => {
          dragged.current = null
        }}
      >
        {columns.map(column => (
          <Column
            key={column.id}
            column={column}
            over={over === column.id}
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
          >
            {item => {
              const id = itemId(item)
              return (
                <Card
                  key={id}
                  id={id}
                  item={item}
                  to={to?.(item)}
                  draw={card as (item: unknown) => ReactNode}
                  current={id === currentId}
                  movable={Boolean(onMove) && movable(item)}
                />
              )
            }}
          </Column>
        ))}
      </div>
    </div>
  )
}

interface ColumnProps<Item> {
  column: BoardColumn<Item>
  over: boolean
  drag?: Partial<
    Record<'onDragEnter' | 'onDragOver' | 'onDragLeave' | 'onDrop', (event: DragEvent<HTMLElement>) => void>
  >
  children(item: Item): ReactNode
}

function Column<Item>({ column, over, drag, children }: ColumnProps<Item>) {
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
        {column.lead}
        {column.title} <span>{column.items.length}</span>
      </h2>
      <ul>{column.items.slice(0, drawn).map(children)}</ul>
    </section>
  )
}

interface CardProps {
  id: string
  item: unknown
  to?: string
  draw(item: unknown): ReactNode
  current: boolean
  movable: boolean
}

/** Its events are heard by the board, so that a thousand of them stay as they are when something else changes. */
const Card = memo(function Card({ id, item, to, draw, current, movable }: CardProps) {
  const shared = {
    'data-card': id,
    'data-stop': '',
    tabIndex: -1,
    className: styles.card,
    draggable: movable,
    'aria-current': current || undefined,
    'aria-keyshortcuts': movable ? 'Shift+ArrowLeft Shift+ArrowRight' : undefined,
  }
  return (
    <li>
      {to === undefined ? (
        <button type="button" {...shared}>
          {draw(item)}
        </button>
      ) : (
        <Link to={to} {...shared}>
          {draw(item)}
        </Link>
      )}
    </li>
  )
})
