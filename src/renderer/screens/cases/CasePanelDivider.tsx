import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { DEFAULT_WIDTH, limits, within } from './rail-place.ts'
import styles from './workspace.module.css'

interface Props {
  containerRef: RefObject<HTMLElement | null>
  panelPercent: number
  onChange(percent: number): void
}

const PLAIN_STEP = 2
const LARGE_STEP = 10

/** Between a conversation and its details. */
export function CasePanelDivider({ containerRef, panelPercent, onChange }: Props) {
  const [bounds, setBounds] = useState(() => limits(0))
  const dragged = useRef<number | null>(null)
  useLayoutEffect(() => {
    const container = containerRef.current
    if (!container) return
    const measure = () => {
      if (container.clientWidth > 0) setBounds(limits(container.clientWidth))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(container)
    return () => observer.disconnect()
  }, [containerRef])

  const fresh = () => limits(containerRef.current?.clientWidth ?? 0)
  const ask = (percent: number) => onChange(Math.round(within(fresh(), percent) * 10) / 10)

  function onPointerMove({ pointerId, clientX }: PointerEvent) {
    const place = containerRef.current?.getBoundingClientRect()
    if (pointerId === dragged.current && place?.width) ask(((place.right - clientX) / place.width) * 100)
  }
  function onKeyDown(event: KeyboardEvent) {
    const now = within(fresh(), panelPercent)
    const step = event.shiftKey ? LARGE_STEP : PLAIN_STEP
    const target = { ArrowLeft: now + step, ArrowRight: now - step, Home: 0, End: 100 }[event.key]
    if (target === undefined) return
    event.preventDefault()
    ask(target)
  }
  const value = Math.round(within(bounds, panelPercent))
  const end = () => {
    dragged.current = null
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
    <div
      role="separator"
      tabIndex={0}
      aria-label="Resize case details"
      aria-orientation="vertical"
      aria-controls="cx-case-panel"
      aria-valuemin={Math.round(bounds.min)}
      aria-valuemax={Math.round(bounds.max)}
      aria-valuenow={value}
      aria-valuetext={`${value}% case details width`}
      title="Drag to resize · Double-click to reset"
      className={styles.divider}
      onKeyDown={onKeyDown}
      onDoubleClick={() => ask(DEFAULT_WIDTH)}
      onPointerDown={event => {
        if (event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        event.currentTarget.focus()
        dragged.current = event.pointerId
      }}
      onPointerMove={onPointerMove}
      onPointerUp={end}
      onPointerCancel={end}
      onLostPointerCapture={end}
    />
  )
}
