// Only what is in sight is on the page. Yet what was selected is copied whole, and the browser's own search and a
// screen reader find what was said long ago.
import { startTransition, useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'

/** Up to here all rows are drawn once the window has time for it; more of them when somebody searches. */
const WHOLE = 300

interface Drawn {
  all: boolean
  /** In which rows the selection begins and ends. Without them on the page it would begin and end elsewhere. */
  ends: readonly string[]
  /** All between those, too: it is being copied. */
  between: boolean
}

const isSearch = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  key === 'F3' || ((ctrlKey || metaKey) && /^[fg]$/i.test(key))

const sameKeys = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((key, index) => key === other[index])

/** What to draw of `count` rows besides those in sight. */
export function useDrawnRows(pane: HTMLElement, count: number, keyAt: (index: number) => string): Drawn {
  const [hasTime, setHasTime] = useState(false)
  const [searched, setSearched] = useState(false)
  const [ends, setEnds] = useState<readonly string[]>([])
  const [between, setBetween] = useState(false)

  const selected = useEffectEvent(() => {
    const now = selectedRows(pane, count).map(keyAt)
    setEnds(before => (sameKeys(before, now) ? before : now))
  })

  useEffect(() => {
    // In between whatever the founder does.
    startTransition(() => setHasTime(true))
    // At once, though it takes a while: the browser's search waits for the page, and finds nothing in half of it.
    const pressed = (press: KeyboardEvent) => isSearch(press) && setTimeout(() => setSearched(true))
    const changed = () => selected()
    // The browser copies what is on the page once all have heard of it; of a change it tells later.
    const copied = () => {
      flushSync(() => {
        selected()
        setBetween(true)
      })
      setTimeout(() => setBetween(false))
    }
    document.addEventListener('selectionchange', changed)
    document.addEventListener('copy', copied)
    window.addEventListener('keydown', pressed)
    return () => {
      document.removeEventListener('selectionchange', changed)
      document.removeEventListener('copy', copied)
      window.removeEventListener('keydown', pressed)
    }
  }, [])

  return { all: searched || (hasTime && count <= WHOLE), ends, between }
}

/** The first and the last row that the selection touches. */
function selectedRows(pane: HTMLElement, count: number): number[] {
  const selection = document.getSelection()
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null
  if (!range?.intersectsNode(pane)) return []
  const rowOf = (node: Node) =>
    (node instanceof Element ? node : node.parentElement)?.closest<HTMLElement>('[data-index]')?.dataset.index
  const first = range.comparePoint(pane, 0) === 0 ? 0 : rowOf(range.startContainer)
  const last = range.comparePoint(pane, pane.childNodes.length) === 0 ? count - 1 : rowOf(range.endContainer)
  return [first, last].flatMap(index => (index === undefined ? [] : Number(index)))
}
