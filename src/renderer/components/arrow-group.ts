// Tab goes from region to region, the arrows move inside one. An item of a group carries `data-stop`; exactly one
// of them can be reached by Tab: the one last focused, else the current one, else the first.
import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { isPlain } from '../lib/keys.ts'

type Step = (at: number, last: number) => number
const next: Step = (at, last) => Math.min(at + 1, last)
const previous: Step = at => Math.max(at - 1, 0)
const ends: Record<string, Step> = { Home: () => 0, End: (_, last) => last }

const arrows = { ArrowDown: next, ArrowUp: previous, ...ends }
const down = { ...arrows, j: next, k: previous }
const across = { ArrowRight: next, ArrowLeft: previous, ...ends }
const STEPS = {
  down,
  /** Beside a screen, whose keys the letters are. */
  arrows,
  across,
  /** For a group that lies down where it is narrow. */
  both: { ...down, ...across },
} satisfies Record<string, Record<string, Step>>

const stopsOf = (group: HTMLElement) => [...group.querySelectorAll<HTMLElement>('[data-stop]:not(:disabled)')]

function keepOneStop(stops: HTMLElement[], wanted?: HTMLElement) {
  const stop =
    wanted ??
    stops.find(item => item === document.activeElement) ??
    stops.find(item => item.matches('[aria-current]:not([aria-current=false]), [aria-pressed=true]')) ??
    stops.find(item => item.tabIndex === 0) ??
    stops[0]
  for (const item of stops) {
    const index = item === stop ? 0 : -1
    if (item.tabIndex !== index) item.tabIndex = index
  }
}

/** The one stop alone, for a group with keys of its own, as a board. */
export function useOneStop<Group extends HTMLElement>() {
  const ref = useRef<Group>(null)
  // Any render may have brought items, taken some away, or made another one current.
  useLayoutEffect(() => {
    if (ref.current) keepOneStop(stopsOf(ref.current))
  })
  const onFocus = ({ target, currentTarget }: FocusEvent<Group>) => {
    const stops = stopsOf(currentTarget)
    if (stops.includes(target)) keepOneStop(stops, target)
  }
  return { ref, onFocus }
}

/**
 * Spread the answer on the element around the items. With `follow` each move also presses the item, as in a list
 * whose detail stands open beside it.
 */
export function useArrowGroup<Group extends HTMLElement>(axis: keyof typeof STEPS, follow = false) {
  return {
    ...useOneStop<Group>(),
    onKeyDown(event: KeyboardEvent<Group>) {
      const step = (STEPS[axis] as Record<string, Step>)[event.key]
      if (!step || event.defaultPrevented || !isPlain(event)) return
      const stops = stopsOf(event.currentTarget)
      const at = stops.indexOf(event.target as HTMLElement)
      if (at < 0) return
      event.preventDefault()
      const item = stops[step(at, stops.length - 1)]!
      item.focus({ preventScroll: true })
      item.scrollIntoView?.({ block: 'nearest', inline: 'nearest' })
      if (follow) item.click()
    },
  }
}
