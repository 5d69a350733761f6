/*
 * Shows screens in one row on a layer that is panned and zoomed by its CSS transform. The view
 * lives in a ref and goes straight to the element through `look`, which the wheel, the pointer,
 * the buttons and the first fit share; React state holds only the scale. A pointer gesture runs
 * from press over move to release and ends either as a pan or by opening the pressed screen in a
 * lightbox. The geometry itself comes from `layout`, `fit` and `zoom`.
 */
import type { InitiativeDesignScreen } from '@quorvane/api-server'
import { Minus, Plus } from 'lucide-react'
import { type PointerEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { Button, IconButton } from '../../../components/Button.tsx'
import { ImageLightbox } from '../../../components/ImageLightbox.tsx'
import styles from './DesignCanvas.module.css'
import { type Box, fit, layout, type Placed, type View, zoom } from './design-view.ts'
import { screenSrc } from './ScreenMode.tsx'

/** A press that moves further than this is a drag. */
const DRAG_PX = 4
/**
 * Out undoes in, since 1.25 × 0.8 = 1, unless the scale was held at a limit in between.
 */
const STEP = 1.25
/** Narrower screens are too small to be named. */
const NAMED_PX = 64

interface Gesture {
  from: { x: number; y: number }
  /**
   * The view at the press. Moves are added to this one, so rounding or skipped events do not pile
   * up.
   */
  view: View
  /**
   * Null where the press began beside the screens; its release then opens nothing.
   */
  screenId: string | null
  /**
   * Stays true once set, so a drag that returns to its start does not open the screen.
   */
  dragged: boolean
}

export interface DesignCanvasProps {
  screens: InitiativeDesignScreen[]
  mode: 'light' | 'dark'
  /** The screen to look at first; null shows all. */
  focus: string | null
}

/** The screens of one result beside each other, to be looked at and nothing else. */
export function DesignCanvas({ screens, mode, focus }: DesignCanvasProps) {
  const { placed, content } = useMemo(() => layout(screens), [screens])
  const frame = useRef<HTMLElement>(null)
  const layer = useRef<HTMLDivElement>(null)
  const view = useRef<View>({ scale: 1, x: 0, y: 0 })
  const gesture = useRef<Gesture | null>(null)
  const [scale, setScale] = useState(1)
  const [expanded, setExpanded] = useState<string | null>(null)
  // Found by id in the present screens, so the lightbox goes away if its screen does.
  const shown = placed.find(one => one.screen.id === expanded)?.screen

  /** A pan moves one layer and draws nothing anew. */
  const look = (next: View) => {
    view.current = next
    layer.current!.style.transform = `translate(${next.x}px, ${next.y}px) scale(${next.scale})`
    // The percentage and the names are drawn from this. A pan passes the same number, for which
    // React skips the update.
    setScale(next.scale)
  }
  const size = () => ({ width: frame.current!.clientWidth, height: frame.current!.clientHeight })
  const fitTo = (box: Box) => {
    const { width, height } = size()
    // A frame that has no size yet gives no useful scale, so the view stays as it is.
    if (width && height) look(fit({ width, height }, box))
  }
  const zoomBy = (factor: number) => {
    const { width, height } = size()
    look(zoom(view.current, factor, { x: width / 2, y: height / 2 }))
  }

  // Tells whether the frame had a size to fit into, so the effect knows if it must wait for one.
  const firstFit = useEffectEvent(() => {
    const { width, height } = size()
    if (!width || !height) return false
    const first = placed.find(one => one.screen.id === focus)
    // The focused screen is fitted at the height of the whole row: one of 390×844 beside one 1200
    // high is fitted as 390×1200. An unknown or null focus shows everything.
    fitTo(first ? { ...first, height: content.height } : content)
    return true
  })
  const wheeled = useEffectEvent((event: WheelEvent) => {
    event.preventDefault()
    const { x, y, scale } = view.current
    // A plain wheel pans. Browsers report a trackpad pinch as a wheel with `ctrlKey` set, so
    // pinching zooms as well.
    if (!event.ctrlKey && !event.metaKey) return look({ scale, x: x - event.deltaX, y: y - event.deltaY })
    const edge = frame.current!.getBoundingClientRect()
    const at = { x: event.clientX - edge.left, y: event.clientY - edge.top }
    // The exponential makes equal turns in both directions cancel out: a `deltaY` of -10
    // multiplies by about 1.105, and 10 by about 0.905.
    look(zoom(view.current, Math.exp(-event.deltaY * 0.01), at))
  })
  // Runs once for each mount, so later screens or another focus do not move a view that the user
  // has chosen. The effect events still read the latest props.
  useEffect(() => {
    const element = frame.current!
    const sizes = new ResizeObserver(() => {
      // Stops at the first real size; otherwise each later resize would throw away the user's pan
      // and zoom.
      if (firstFit()) sizes.disconnect()
    })
    if (!firstFit()) sizes.observe(element)
    // React listens passively, which would let the page scroll along.
    const listener = (event: WheelEvent) => wheeled(event)
    element.addEventListener('wheel', listener, { passive: false })
    return () => {
      sizes.disconnect()
      element.removeEventListener('wheel', listener)
    }
  }, [])

  const press = (event: PointerEvent<HTMLElement>) => {
    const target = event.target as Element
    // The controls lie inside the frame, and capturing the pointer would take their clicks. The
    // images only have the role of a button, so `closest` does not stop at them.
    if (event.button !== 0 || target.closest('button')) return
    gesture.current = {
      from: { x: event.clientX, y: event.clientY },
      view: view.current,
      screenId: target.closest<HTMLElement>('[data-screen]')?.dataset.screen ?? null,
      dragged: false,
    }
    // Moves keep arriving when the pointer leaves the frame. Captured events have the frame as
    // their target, which is why the screen is noted at the press.
    event.currentTarget.setPointerCapture(event.pointerId)
  }
  const move = (event: PointerEvent) => {
    const held = gesture.current
    if (!held) return
    const dx = event.clientX - held.from.x
    const dy = event.clientY - held.from.y
    // The distances are added, not squared: 3 and 1 make 4 and are still a press, 3 and 2 make 5
    // and are a drag.
    held.dragged ||= Math.abs(dx) + Math.abs(dy) > DRAG_PX
    if (held.dragged) look({ ...held.view, x: held.view.x + dx, y: held.view.y + dy })
  }
  const release = () => {
    const held = gesture.current
    gesture.current = null
    if (held && !held.dragged && held.screenId) setExpanded(held.screenId)
  }

  return (
    <section
      ref={frame}
      aria-label="Design canvas"
      className={styles.frame}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => {
        gesture.current = null
      }}
    >
      <div ref={layer} className={styles.layer}>
        {placed.map(place => (
          <Screen key={place.screen.id} place={place} mode={mode} scale={scale} onExpand={setExpanded} />
        ))}
      </div>
      <div className={styles.controls}>
        <IconButton label="Zoom out" onClick={() => zoomBy(1 / STEP)}>
          <Minus aria-hidden="true" />
        </IconButton>
        <span className={styles.percent}>{Math.round(scale * 100)}%</span>
        <IconButton label="Zoom in" onClick={() => zoomBy(STEP)}>
          <Plus aria-hidden="true" />
        </IconButton>
        <Button variant="quiet" size="small" onClick={() => fitTo(content)}>
          Fit all
        </Button>
      </div>
      {shown && (
        <ImageLightbox src={screenSrc(shown, mode)} alt={shown.name} onClose={() => setExpanded(null)} />
      )}
    </section>
  )
}

interface ScreenProps {
  place: Placed
  mode: 'light' | 'dark'
  scale: number
  onExpand(screenId: string): void
}

/**
 * The name is scaled against the layer to keep its size. At a scale of 0.5, a 390 wide screen gets
 * a name 195 wide, doubled on the layer and halved again by it, so it spans the screen exactly.
 */
function Screen({ place: { screen, x, width, height }, mode, scale, onExpand }: ScreenProps) {
  return (
    <div className={styles.screen} style={{ left: x, width, height }}>
      {width * scale >= NAMED_PX && (
        <span className={styles.name} style={{ width: width * scale, transform: `scale(${1 / scale})` }}>
          {screen.name}
        </span>
      )}
      {/* A button around the image would take the press that starts a pan. */}
      {/* biome-ignore lint/a11y/useSemanticElements: see above */}
      <img
        src={screenSrc(screen, mode)}
        alt={screen.name}
        draggable={false}
        data-screen={screen.id}
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: see above
        role="button"
        tabIndex={0}
        aria-label={`Expand ${screen.name}`}
        onKeyDown={event => {
          // An image with a button's role gets no click from the keyboard by itself. Space would
          // also scroll the page, hence `preventDefault`.
          if (event.key !== 'Enter' && event.key !== ' ') return
          event.preventDefault()
          onExpand(screen.id)
        }}
      />
    </div>
  )
}
