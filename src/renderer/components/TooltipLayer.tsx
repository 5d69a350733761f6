import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { cutTextAt } from './cut-text.ts'
import styles from './TooltipLayer.module.css'
import { placeTooltip } from './tooltip-place.ts'

const DELAY_MS = 350
const TARGETS = '[data-tooltip], .icon-btn[aria-label]'

const targetOf = (node: EventTarget | null) =>
  node instanceof Element ? (node.closest(TARGETS) ?? cutTextAt(node)) : null
const textOf = (element: Element) =>
  element.matches(TARGETS)
    ? element.getAttribute('data-tooltip') || element.getAttribute('aria-label') || ''
    : (element.textContent ?? '')

interface Tip {
  text: string
  anchor: DOMRect
  beside: boolean
}

/**
 * The window's one tooltip. Controls only carry their name; nobody mounts a tooltip of their own. Text that is cut off
 * with "…" is shown whole.
 */
export function TooltipLayer() {
  const [tip, setTip] = useState<Tip | null>(null)
  const box = useRef<HTMLDivElement>(null)

  useEffect(() => {
    let armed: Element | null = null
    let timer: ReturnType<typeof setTimeout> | undefined

    const show = (element: Element) => {
      const text = textOf(element)
      if (text && element.isConnected)
        setTip({
          text,
          anchor: element.getBoundingClientRect(),
          beside: element.closest('[data-tooltips="beside"]') !== null,
        })
    }
    const arm = (element: Element | null, delay: number) => {
      if (element === armed) return
      clearTimeout(timer)
      setTip(null)
      armed = element
      if (element) timer = setTimeout(show, delay, element)
    }
    const hide = () => arm(null, 0)

    const listeners = {
      pointerover: (event: Event) => {
        if ((event as PointerEvent).pointerType !== 'touch') arm(targetOf(event.target), DELAY_MS)
      },
      pointerout: (event: Event) => {
        const next = (event as PointerEvent).relatedTarget
        if (armed && !(next instanceof Node && armed.contains(next))) hide()
      },
      focusin: (event: Event) => {
        const target = targetOf(event.target)
        if (target?.matches(':focus-visible')) arm(target, 0)
      },
      focusout: hide,
      pointerdown: hide,
      // A press by keyboard may change what the control does, or take it away.
      click: hide,
      keydown: (event: Event) => {
        if ((event as KeyboardEvent).key === 'Escape') hide()
      },
      scroll: hide,
    }
    for (const [name, listener] of Object.entries(listeners)) document.addEventListener(name, listener, true)
    window.addEventListener('blur', hide)
    return () => {
      clearTimeout(timer)
      for (const [name, listener] of Object.entries(listeners))
        document.removeEventListener(name, listener, true)
      window.removeEventListener('blur', hide)
    }
  }, [])

  useLayoutEffect(() => {
    const element = box.current
    if (!tip || !element) return
    const view = { width: window.innerWidth, height: window.innerHeight }
    const { left, top } = placeTooltip(tip.anchor, element.getBoundingClientRect(), view, tip.beside)
    element.style.translate = `${left}px ${top}px`
    element.style.visibility = 'visible'
  }, [tip])

  if (!tip) return null
  // Keyed by the tip, so that each one is measured from the window's corner.
  return createPortal(
    <div key={`${tip.text} ${tip.anchor.x} ${tip.anchor.y}`} ref={box} role="tooltip" className={styles.tip}>
      {tip.text}
    </div>,
    document.body,
  )
}
