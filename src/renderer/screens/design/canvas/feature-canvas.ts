// Connects the moving view, the press and the frames of a feature canvas with what React knows of it.
import type { ScreenRenderStatus } from '@shared/page-bridge.ts'
import type { StudioSelection } from '@shared/studio/selection.ts'
import { replaceEqualDeep } from '@tanstack/react-query'
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  useCallback,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react'
import type { ColorMode } from '../../../lib/color-mode.ts'
import { isPlain } from '../../../lib/keys.ts'
import type { CanvasLayout } from './Board.tsx'
import { useBoardView } from './board-view.ts'
import {
  isAnyCanvasEscape,
  isCanvasEscapeIntent,
  isCanvasWheelIntent,
  isElementSelectedIntent,
  isPagePointerIntent,
  isPageReady,
  isPageWheelIntent,
} from './messages.ts'
import { boardPoint } from './view.ts'

interface Owner {
  layout: CanvasLayout
  /** The whole page is one document beneath the board. */
  isPage: boolean
  zoom: number
  onZoom(scale: number): void
  colorMode: ColorMode
  selecting: boolean
  onSelecting?: ((on: boolean) => void) | undefined
  onSelect?: ((selection: StudioSelection) => void) | undefined
}

/** How far an arrow key moves the board; with Shift four times as far. */
const ARROW_STEP = 60
const ARROWS: Partial<Record<string, [right: number, down: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

export function useFeatureCanvas(owner: Owner) {
  const { layout, isPage, colorMode, selecting, onSelecting, onSelect } = owner
  const [activeId, setActiveId] = useState<string | null>(null)
  const [statuses, setStatuses] = useState<Record<string, ScreenRenderStatus>>({})
  const { viewport, world, camera, press, frames } = useBoardView({ ...owner, activeId })

  /** A place in the viewport from one in the window. */
  const place = (clientX: number, clientY: number) => {
    const { left, top } = viewport.current!.getBoundingClientRect()
    return [clientX - left, clientY - top] as const
  }

  const takeFocus = () => viewport.current?.focus({ preventScroll: true })
  const letGo = () => {
    setActiveId(null)
    takeFocus()
  }
  const release = (pointerId: number, [x, y]: readonly [number, number]) => {
    const click = press.end(pointerId)
    if (click) setActiveId(isPage ? screenAt(layout, boardPoint(camera.view, x, y)) : click.target)
  }

  // What the page must know again after each change of its own.
  const tellTheme = useCallback(
    () => frames.tellAll({ type: 'quorvane:theme', mode: colorMode }),
    [frames, colorMode],
  )
  const tellView = () => frames.tellPage({ type: 'quorvane:canvas-view', ...camera.view })
  const tellSelecting = () =>
    frames.tellPage({ type: 'quorvane:select-mode', on: selecting, color: accentColor() })

  const wasActive = useRef(false)
  const tellActive = () => {
    if (activeId === null && !wasActive.current) return
    wasActive.current = true
    frames.tellPage({ type: 'quorvane:activate', screenId: activeId })
  }

  const hearPage = (frame: HTMLIFrameElement, data: unknown) => {
    const { left, top } = frame.getBoundingClientRect()
    const placeOf = ({ clientX, clientY }: { clientX: number; clientY: number }) =>
      place(left + clientX, top + clientY)
    if (isPageReady(data)) {
      // A new report, but each screen's own part only where it says something new.
      setStatuses(before => ({ ...replaceEqualDeep(before, data.screens) }))
      tellView()
      if (activeId !== null) tellActive()
      if (selecting) tellSelecting()
    } else if (selecting && isElementSelectedIntent(data)) {
      const { screenId, src, tag, label } = data
      onSelect?.({ screenId, src, tag, label })
    } else if (selecting && isAnyCanvasEscape(data)) {
      onSelecting?.(false)
      if (activeId === null) takeFocus()
    } else if (activeId !== null && isCanvasEscapeIntent(data, activeId)) letGo()
    else if (activeId !== null && isCanvasWheelIntent(data, activeId))
      camera.wheel({ ...wheelOf(data), zooms: true }, ...placeOf(data))
    else if (isPageWheelIntent(data))
      camera.wheel({ ...wheelOf(data), zooms: data.ctrlKey }, ...placeOf(data))
    else if (isPagePointerIntent(data)) {
      if (data.kind === 'pointerdown') {
        if (data.button !== 0) return
        // The page has taken it with the press, and the keys would go to no screen at all.
        takeFocus()
        press.begin(data, null)
      } else if (data.kind === 'pointermove') press.move(data)
      else if (data.kind === 'pointerup') release(data.pointerId, placeOf(data))
      else press.cancel(data.pointerId)
    }
  }

  const hear = useEffectEvent(({ source, data }: MessageEvent) => {
    const sender = frames.sender(source)
    if (!sender) return
    const { frame, screenId } = sender
    if (screenId === null) return hearPage(frame, data)
    if (isCanvasEscapeIntent(data, screenId)) {
      if (screenId === activeId) letGo()
    } else if (isCanvasWheelIntent(data, screenId)) {
      // The frame stands inside the scaled board: its own pixels are the board's.
      const { left, top } = frame.getBoundingClientRect()
      const { scale } = camera.view
      const point = place(left + data.clientX * scale, top + data.clientY * scale)
      camera.wheel({ ...wheelOf(data), zooms: true }, ...point)
    }
  })
  useEffect(() => {
    const listener = (event: MessageEvent) => hear(event)
    window.addEventListener('message', listener)
    return () => window.removeEventListener('message', listener)
  }, [])

  const themeChanged = useEffectEvent(tellTheme)
  const activeChanged = useEffectEvent(tellActive)
  const selectingChanged = useEffectEvent(tellSelecting)
  // biome-ignore lint/correctness/useExhaustiveDependencies: told again after every report of the page.
  useEffect(() => themeChanged(), [colorMode, statuses])
  // biome-ignore lint/correctness/useExhaustiveDependencies: these say when to tell.
  useEffect(() => activeChanged(), [activeId, isPage])
  // biome-ignore lint/correctness/useExhaustiveDependencies: these say when to tell.
  useEffect(() => selectingChanged(), [selecting, isPage])

  return {
    viewport,
    world,
    activeId,
    statuses,
    fit: () => camera.fit(layout),
    /** The board follows once the owner's zoom comes back. */
    choose(scale: number) {
      camera.release()
      owner.onZoom(scale)
    },
    addFrame: useCallback(
      (frame: HTMLIFrameElement, screenId: string | null) => {
        const remove = frames.add(frame, screenId)
        return () => {
          remove()
          // A document that is replaced while one works in it leaves the keys to the board.
          if (document.activeElement === frame) viewport.current?.focus({ preventScroll: true })
        }
      },
      [frames, viewport],
    ),
    pageLoaded() {
      tellView()
      tellTheme()
      frames.tellPage({ type: 'quorvane:request-page-status' })
    },
    screenLoaded: tellTheme,
    gestures: {
      onPointerDown(event: PointerEvent<HTMLDivElement>) {
        const target = event.target as Element
        // A panel that floats elsewhere is still a child of the canvas to React.
        if (event.button !== 0 || !event.currentTarget.contains(target) || target.closest('button')) return
        event.currentTarget.focus({ preventScroll: true })
        event.currentTarget.setPointerCapture(event.pointerId)
        press.begin(event, target.closest('[data-screen]')?.getAttribute('data-screen') ?? null)
      },
      // A page that was replaced during a drag takes the release with it.
      onPointerMove: (event: PointerEvent) =>
        event.buttons ? press.move(event) : press.cancel(event.pointerId),
      onPointerUp: (event: PointerEvent) => release(event.pointerId, place(event.clientX, event.clientY)),
      onPointerCancel: (event: PointerEvent) => press.cancel(event.pointerId),
      onLostPointerCapture: (event: PointerEvent) => press.cancel(event.pointerId),
      onClickCapture(event: MouseEvent) {
        if (press.dragged) event.stopPropagation()
        press.dragged = false
      },
      /** Tab may lead to a screen out of sight. */
      onFocus({ target, currentTarget }: FocusEvent<HTMLDivElement>) {
        if (target === currentTarget || !world.current?.contains(target) || !target.matches(':focus-visible'))
          return
        const [box, own] = [currentTarget.getBoundingClientRect(), target.getBoundingClientRect()]
        const past = (start: number, end: number, from: number, to: number) =>
          start < from || end > to ? (start + end - from - to) / 2 : 0
        const right = past(own.left, own.right, box.left, box.right)
        const down = past(own.top, own.bottom, box.top, box.bottom)
        if (!right && !down) return
        camera.release()
        camera.pan(right, down)
      },
      onKeyDown(event: KeyboardEvent<HTMLDivElement>) {
        if (event.target !== event.currentTarget) return
        const arrow = ARROWS[event.key]
        if (arrow && !event.ctrlKey && !event.metaKey && !event.altKey) {
          const step = event.shiftKey ? ARROW_STEP * 4 : ARROW_STEP
          camera.release()
          camera.pan(arrow[0] * step, arrow[1] * step)
        } else if (event.key === 'Escape' && isPlain(event) && (activeId !== null || selecting)) {
          letGo()
          if (selecting) onSelecting?.(false)
        } else return
        event.preventDefault()
      },
    },
  }
}

const wheelOf = ({ deltaX, deltaY, shiftKey }: { deltaX: number; deltaY: number; shiftKey: boolean }) => ({
  deltaX,
  deltaY,
  shiftKey,
})

const screenAt = ({ screens }: CanvasLayout, { x, y }: { x: number; y: number }) =>
  screens.find(
    screen => x >= screen.x && x <= screen.x + screen.width && y >= screen.y && y <= screen.y + screen.height,
  )?.id ?? null

const accentColor = () => getComputedStyle(document.documentElement).getPropertyValue('--accent').trim()
