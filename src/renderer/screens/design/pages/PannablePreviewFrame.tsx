import {
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { isCanvasWheelIntent } from '../canvas/messages.ts'
import { type Wheel, wheelSteps, wheelZoom } from './page-zoom.ts'
import styles from './pages.module.css'

/** Around a fitted page, both sides together. */
const ROOM = 96

interface Props {
  width: number
  height: number
  /** Of the corners of the device that the page is shown on. */
  radius: number
  zoom: number
  /** Names the framed page in its messages. */
  bridgeId: string
  /** It is shown whole at first. */
  fits: boolean
  onZoom(zoom: number): void
  children: ReactNode
}

/** Holds a page narrower than the view, which can be dragged and zoomed. Its pan never goes through React. */
export function PannablePreviewFrame({
  width,
  height,
  radius,
  zoom,
  bridgeId,
  fits,
  onZoom,
  children,
}: Props) {
  const view = useRef<HTMLDivElement>(null)
  const box = useRef<HTMLDivElement>(null)
  const pan = useRef({ x: 0, y: 0 })
  const drag = useRef<{ x: number; y: number } | null>(null)
  const [dragging, setDragging] = useState(false)

  const moveTo = (x: number, y: number) => {
    pan.current = { x, y }
    if (box.current) box.current.style.translate = `${x}px ${y}px`
  }
  const wheel = useEffectEvent((turn: Wheel) => {
    if (turn.ctrlKey) return onZoom(wheelZoom(zoom, turn.deltaY))
    const step = wheelSteps(turn)
    moveTo(pan.current.x - step.x, pan.current.y - step.y)
  })
  useEffect(() => {
    const element = view.current!
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      wheel(event)
    }
    const hear = ({ source, data }: MessageEvent) => {
      const isPage = [...element.querySelectorAll('iframe')].some(frame => frame.contentWindow === source)
      if (source && isPage && isCanvasWheelIntent(data, bridgeId)) wheel(data)
    }
    element.addEventListener('wheel', turn, { passive: false })
    window.addEventListener('message', hear)
    return () => {
      element.removeEventListener('wheel', turn)
      window.removeEventListener('message', hear)
    }
  }, [bridgeId])

  const fit = useEffectEvent(() => {
    const { clientWidth, clientHeight } = view.current!
    const scale = Math.min(1, (clientWidth - ROOM) / width, (clientHeight - ROOM) / height)
    if (fits && clientWidth && scale < 1) onZoom(wheelZoom(scale, 0))
  })
  useLayoutEffect(() => fit(), [])

  const end = () => {
    drag.current = null
    setDragging(false)
  }
  return (
    <div
      ref={view}
      className={styles.pannable}
      data-dragging={dragging || undefined}
      onPointerDown={(press: PointerEvent) => {
        if (press.button !== 0) return
        press.currentTarget.setPointerCapture(press.pointerId)
        drag.current = { x: press.clientX - pan.current.x, y: press.clientY - pan.current.y }
        setDragging(true)
      }}
      onPointerMove={({ clientX, clientY }: PointerEvent) => {
        if (drag.current) moveTo(clientX - drag.current.x, clientY - drag.current.y)
      }}
      onPointerUp={end}
      onPointerCancel={end}
    >
      <div
        ref={box}
        className={styles.page}
        style={{ width: width * zoom, height: height * zoom, borderRadius: radius * zoom }}
      >
        {children}
      </div>
    </div>
  )
}
