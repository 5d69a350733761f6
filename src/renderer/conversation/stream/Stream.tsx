import { defaultRangeExtractor, measureElement, type Range, useVirtualizer } from '@tanstack/react-virtual'
import {
  type ComponentType,
  memo,
  type ReactNode,
  type Ref,
  useCallback,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
} from 'react'
import { showWhole } from '../../components/in-sight.ts'
import { useNewsPlace } from '../../components/news-place.ts'
import { isPlain } from '../../lib/keys.ts'
import { useDrawnRows } from './drawn-rows.ts'
import { keepPlace, placeOf } from './places.ts'
import styles from './Stream.module.css'
import { RowContext } from './unfolded.ts'

/** This close to the end the reader follows what comes. */
const NEAR_END = 80
const MARGIN = 20
const AFTER = 'after'
/** Rows drawn beyond either edge. */
const OVERSCAN = 6

export interface StreamHandle {
  /** Shows the end, and follows what comes from then on. */
  toEnd(): void
}

export interface StreamProps<Row> {
  rows: readonly Row[]
  keyOf(row: Row): string
  /** A guess of a row's height, until it was on the screen once. */
  estimate(row: Row): number
  /** Drawn anew only when its row changed. */
  Row: ComponentType<{ row: Row }>
  /** Rows that are written in stay on the page while they are out of sight; so does what closes the stream. */
  keeps?(row: Row): boolean
  /** What closes the stream: the turn at work, why it failed. */
  after?: ReactNode
  /** Name under which the reader's place is kept for the next visit. */
  place?: string
  /** The row to bring to the top, once, as soon as it is there. */
  target?: string | null
  /** Another one asks for the same target again. */
  visit?: string
  ref?: Ref<StreamHandle>
}

/**
 * The rows of a conversation in a pane that scrolls by itself. Only what is in sight is on the page; the row
 * being read stays where it is, whatever changes around it.
 */
export function Stream<Row>(stream: StreamProps<Row>) {
  const [pane, setPane] = useState<HTMLElement | null>(null)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
    <section ref={setPane} tabIndex={0} aria-label="Conversation" className={styles.pane}>
      {pane && <Rows key={stream.place} pane={pane} {...stream} />}
    </section>
  )
}

function Rows<Row>({
  rows,
  keyOf,
  estimate,
  Row,
  after,
  place: name,
  target = null,
  visit = '',
  keeps,
  pane,
  ref,
}: StreamProps<Row> & { pane: HTMLElement }) {
  const [{ anchor, measured, unfolded }] = useState(() => placeOf(name))
  const following = useRef(anchor === null)
  /** The reader’s place, while the conversation doesn’t reach up to it yet. */
  const awaited = useRef(anchor && rows.some(row => keyOf(row) === anchor.key) ? null : anchor)
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const hold = useCallback(() => {
    following.current = false
    redraw()
  }, [])
  const count = rows.length + 1
  // A new one makes the virtualizer hold on to the row being read while others come, go or move.
  const getItemKey = useCallback(
    (index: number) => (index < rows.length ? keyOf(rows[index]!) : AFTER),
    [rows, keyOf],
  )
  const estimateSize = (index: number) => (index < rows.length ? estimate(rows[index]!) : MARGIN)

  const { all, ends, between } = useDrawnRows(pane, count, getItemKey)
  const rangeExtractor = useCallback(
    (range: Range) => {
      const indexes = Array.from({ length: count }, (_, index) => index)
      if (all) return indexes
      const selected = indexes.filter(index => ends.includes(getItemKey(index)))
      const [first = 0, last = -1] = between ? [selected[0], selected.at(-1)] : []
      const drawn = new Set([...defaultRangeExtractor(range), ...selected, count - 1])
      const isKept = (index: number) => index < rows.length && keeps?.(rows[index]!)
      return indexes.filter(index => drawn.has(index) || (index >= first && index <= last) || isKept(index))
    },
    [rows, keeps, all, ends, between, count, getItemKey],
  )

  const list = useVirtualizer<HTMLElement, HTMLElement, string>({
    count,
    getItemKey,
    estimateSize,
    getScrollElement: () => pane,
    // To the fraction of a pixel, or the parts that were rounded off add up below the end.
    measureElement: (row, entry, list) => {
      // The browser's search has just gone elsewhere, and tells it later: where the reader was would be held.
      if (entry && Math.abs(pane.scrollTop - (list.scrollOffset ?? 0)) > pane.clientHeight)
        pane.dispatchEvent(new Event('scroll'))
      return entry?.borderBoxSize[0]?.blockSize ?? measureElement(row, entry, list)
    },
    initialRect: { width: pane.clientWidth, height: pane.clientHeight },
    initialMeasurementsCache: measured,
    initialOffset: () => {
      const known = new Map(measured.map(({ key, size }) => [key, size]))
      const heightOf = (index: number) => known.get(getItemKey(index)) ?? estimateSize(index)
      const until = anchor ? rows.findIndex(row => keyOf(row) === anchor.key) : -1
      let top = MARGIN
      for (let index = 0; index < (until < 0 ? count : until); index++) top += heightOf(index)
      return until < 0 ? Math.max(0, top - pane.clientHeight) : top + (anchor?.past ?? 0)
    },
    paddingStart: MARGIN,
    overscan: OVERSCAN,
    rangeExtractor,
    anchorTo: 'end',
    scrollEndThreshold: following.current ? NEAR_END : -1,
  })
  // Rows out of sight stand as high as was guessed. What they turn out to be is made up for, also on the way up.
  list.shouldAdjustScrollPositionOnItemSizeChange = ({ end }, _, { scrollOffset }) =>
    end <= (scrollOffset ?? 0)

  const toEnd = useCallback(() => {
    awaited.current = null
    following.current = true
    list.scrollToEnd()
  }, [list])
  useImperativeHandle(ref, () => ({ toEnd }), [toEnd])
  const newsPlace = useNewsPlace(end => {
    toEnd()
    // Where it is narrow, the pane itself may stand further down.
    showWhole(end)
  })

  useLayoutEffect(() => {
    let top = pane.scrollTop
    const pressed = (press: KeyboardEvent) => {
      if (press.target !== pane) return
      if (press.key === 'End') {
        // By itself the browser would stop where the end was before its rows were on the page.
        press.preventDefault()
        toEnd()
      } else if (press.key === 'Tab' && isPlain(press)) {
        // By itself the browser would go on from the first row of all, not from the one in sight.
        const row = pane.querySelector<HTMLElement>(`[data-index="${list.range?.startIndex}"]`)
        row?.setAttribute('tabindex', '-1')
        row?.focus({ preventScroll: true })
        row?.removeAttribute('tabindex')
      }
    }
    const scrolled = () => {
      const left = pane.scrollHeight - pane.clientHeight - pane.scrollTop
      // Only the reader scrolls up; what grows below them merely puts the end further away.
      if (left <= NEAR_END) following.current = true
      else if (pane.scrollTop < top) {
        awaited.current = null
        following.current = false
      }
      top = pane.scrollTop
    }
    pane.addEventListener('scroll', scrolled, { passive: true })
    pane.addEventListener('keydown', pressed)
    // The pane shrinks as the composer grows, which may change none of its rows.
    const resizing = new ResizeObserver(() => {
      if (following.current) list.scrollToEnd()
    })
    resizing.observe(pane)
    return () => {
      resizing.disconnect()
      pane.removeEventListener('scroll', scrolled)
      pane.removeEventListener('keydown', pressed)
      const reading = list.getVirtualItemForOffset(pane.scrollTop)
      keepPlace(name, {
        anchor:
          awaited.current ??
          (following.current || !reading ? null : { key: reading.key, past: pane.scrollTop - reading.start }),
        measured: list.takeSnapshot(),
        unfolded,
      })
    }
  }, [pane, list, toEnd, name, unfolded])

  useLayoutEffect(() => {
    const place = awaited.current
    const index = place ? rows.findIndex(row => keyOf(row) === place.key) : -1
    const [top] = (index >= 0 && list.getOffsetForIndex(index, 'start')) || []
    if (!place || top === undefined) return
    awaited.current = null
    following.current = false
    list.scrollToOffset(top + place.past)
  }, [rows, keyOf, list])

  const shown = useRef<string | null>(null)
  useLayoutEffect(() => {
    const wanted = target && `${visit} ${target}`
    if (wanted === shown.current) return
    const index = target === null ? -1 : rows.findIndex(row => keyOf(row) === target)
    if (target !== null && index < 0) return
    shown.current = wanted
    if (index < 0) return
    following.current = false
    list.scrollToIndex(index, { align: 'start' })
  }, [target, visit, rows, keyOf, list])

  const height = list.getTotalSize()
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever came is the occasion
  useLayoutEffect(() => {
    if (following.current) list.scrollToEnd()
    else following.current = list.isAtEnd(NEAR_END)
  }, [rows, height, list])

  const items = list.getVirtualItems()
  const { startIndex = 0, endIndex = 0 } = list.range ?? {}
  const isAway = (index: number) => index < startIndex - OVERSCAN || index > endIndex + OVERSCAN
  return (
    <div className={styles.all} style={{ height }}>
      <div style={{ transform: `translateY(${items[0]?.start ?? 0}px)` }}>
        {items.map(({ index, key, start, size }, place) => {
          const at = {
            index,
            gap: place > 0 ? start - items[place - 1]!.end : 0,
            away: !between && isAway(index) ? size : null,
            measure: list.measureElement,
          }
          return index < rows.length ? (
            <StreamRow
              key={key}
              {...at}
              name={key}
              row={rows[index]!}
              Row={Row}
              unfolded={unfolded}
              hold={hold}
            />
          ) : (
            <RowPlace key={key} {...at}>
              <div ref={newsPlace} className={styles.after}>
                {after}
              </div>
            </RowPlace>
          )
        })}
      </div>
    </div>
  )
}

interface RowPlaceProps {
  index: number
  /** What isn't drawn between it and the row above. */
  gap: number
  /** How high it stands while it is out of sight: there the browser draws it when somebody looks for its words. */
  away: number | null
  measure(row: HTMLElement | null): void
}

const RowPlace = ({ index, gap, away, measure, children }: RowPlaceProps & { children: ReactNode }) => (
  <div
    ref={measure}
    data-index={index}
    className={styles.row}
    style={{
      marginTop: gap,
      ...(away !== null && { contentVisibility: 'auto', containIntrinsicHeight: away }),
    }}
  >
    {children}
  </div>
)

interface StreamRowProps<Row> extends RowPlaceProps, Pick<StreamProps<Row>, 'Row'> {
  name: string
  row: Row
  unfolded: Map<string, boolean>
  hold(): void
}

const StreamRow = memo(function StreamRow<Row>({
  name,
  row,
  Row,
  unfolded,
  hold,
  ...place
}: StreamRowProps<Row>) {
  const context = useMemo(() => ({ key: name, unfolded, hold }), [name, unfolded, hold])
  const drawn = useMemo(() => <Row row={row} />, [Row, row])
  return (
    <RowPlace {...place}>
      <RowContext value={context}>{drawn}</RowContext>
    </RowPlace>
  )
}) as <Row>(props: StreamRowProps<Row>) => ReactNode
