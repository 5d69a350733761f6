// The moving view of a canvas and what it is drawn on: a gesture changes styles once a frame, and renders nothing.
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { CanvasLayout } from './Board.tsx'
import { Camera } from './camera.ts'
import styles from './canvas.module.css'
import { isFar, PageFrames, type Place } from './page-frames.ts'
import { Press } from './press.ts'
import { type CanvasView, type Size, viewTransform } from './view.ts'

interface Shown {
  layout: CanvasLayout
  zoom: number
  onZoom(scale: number): void
  activeId: string | null
}

/** The names of screens grow as the board goes away, as far as the space above a screen allows. */
const NAME_SCALE = 0.8
const LARGEST_NAME = 2.5
/** Names that have grown by more need the room of their buttons' words, and that of the texts above them. */
const FAR = 2.2

/**
 * What every element of a large board inherits costs a whole frame to change, and so does the layout of all names.
 * The one ring follows each step of a zoom; the names in sight follow in few steps, the others once they come near.
 */
function showScale(world: HTMLElement, view: CanvasView, size: Size, screens: Iterable<Place>) {
  const { scale } = view
  world.querySelector<HTMLElement>('[data-active]')?.style.setProperty('--canvas-scale', String(scale))
  const grown = Math.min(LARGEST_NAME, Math.max(1, 2 ** (Math.round(Math.log2(NAME_SCALE / scale) * 3) / 3)))
  const zoom = String(Number(grown.toFixed(3)))
  // The board shows its screens, and so their names, in the order of the layout.
  const names = world.getElementsByClassName(styles.label!) as HTMLCollectionOf<HTMLElement>
  for (const text of world.getElementsByClassName(styles.boardText!))
    text.toggleAttribute('data-far', grown > FAR)
  let index = 0
  for (const screen of screens) {
    const name = names[index++]
    // Not a transform: the browser would work each of them out again on every frame of a pan.
    if (!name || name.style.zoom === zoom || isFar(screen, view, size)) continue
    name.style.zoom = zoom
    name.toggleAttribute('data-far', grown > FAR)
  }
}

export function useBoardView({ layout, zoom, onZoom, activeId }: Shown) {
  const viewport = useRef<HTMLDivElement>(null)
  const world = useRef<HTMLDivElement>(null)

  // What moves reads the latest of these without being made anew.
  const places = useMemo(() => new Map(layout.screens.map(screen => [screen.id, screen])), [layout])
  const latest = useRef({ onZoom, activeId, places })
  useLayoutEffect(() => {
    latest.current = { onZoom, activeId, places }
  })

  const [{ camera, press, frames }] = useState(() => {
    const frames = new PageFrames()
    const size = () => {
      const element = viewport.current
      return element && { width: element.clientWidth, height: element.clientHeight }
    }
    const camera = new Camera(zoom, {
      size,
      paint(view) {
        // Measured before anything is written: one layout a frame.
        const bounds = size()
        if (!bounds || !world.current) return
        world.current.style.transform = viewTransform(view)
        showScale(world.current, view, bounds, latest.current.places.values())
        frames.tellPage({ type: 'quorvane:canvas-view', ...view })
        frames.hideFar(view, bounds, latest.current.places, latest.current.activeId)
      },
      commit: scale => latest.current.onZoom(scale),
    })
    const press = new Press(camera, dragging => viewport.current?.toggleAttribute('data-dragging', dragging))
    return { camera, press, frames }
  })
  useEffect(() => () => camera.stop(), [camera])

  // Before the fit, which has the last word on a new board.
  useLayoutEffect(() => camera.receive(zoom), [camera, zoom])
  useLayoutEffect(() => {
    const refit = () => camera.refit(layout)
    refit()
    const watch = new ResizeObserver(refit)
    watch.observe(viewport.current!)
    return () => watch.disconnect()
  }, [camera, layout])
  // A screen that has just become active has its ring on the same frame.
  // biome-ignore lint/correctness/useExhaustiveDependencies: this says when.
  useLayoutEffect(() => camera.paint(), [camera, activeId])

  useEffect(() => {
    const element = viewport.current!
    const turn = (event: WheelEvent) => {
      event.preventDefault()
      const { left, top } = element.getBoundingClientRect()
      const { deltaX, deltaY, shiftKey, ctrlKey, metaKey } = event
      const wheel = { deltaX, deltaY, shiftKey, zooms: ctrlKey || metaKey }
      camera.wheel(wheel, event.clientX - left, event.clientY - top)
    }
    // With the toolbar, over which a pinch would zoom the whole window.
    const canvas = element.parentElement!
    canvas.addEventListener('wheel', turn, { passive: false })
    return () => canvas.removeEventListener('wheel', turn)
  }, [camera])

  return { viewport, world, camera, press, frames }
}
