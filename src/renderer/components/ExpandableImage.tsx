/*
 * Shows an image that opens in a lightbox on click, Enter or Space. A pointer press records where
 * it began, and the click that follows compares its own place with it, so that dragging the image
 * doesn't open it.
 */
import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  useRef,
  useState,
} from 'react'
import { classes } from './classes.ts'
import { ImageLightbox } from './ImageLightbox.tsx'
import styles from './image.module.css'

const DRAG_PX = 5

export function ExpandableImage({ alt = '', className, onPointerDown, ...image }: ComponentProps<'img'>) {
  const [open, setOpen] = useState(false)
  const pressedAt = useRef<{ x: number; y: number } | null>(null)
  const { src } = image
  // An image without a source has nothing to enlarge.
  const expand = () => setOpen(Boolean(src))

  const press = (event: PointerEvent<HTMLImageElement>) => {
    pressedAt.current = { x: event.clientX, y: event.clientY }
    onPointerDown?.(event)
  }
  const click = (event: MouseEvent) => {
    // Keeps the click from also triggering whatever surrounds the image.
    event.stopPropagation()
    const from = pressedAt.current
    pressedAt.current = null
    // Moved by 3 and 4 pixels the distance is 5, still a click; by 6 and 0 it is a drag. Without a
    // recorded press, it counts as a click.
    const dragged = from && Math.hypot(event.clientX - from.x, event.clientY - from.y) > DRAG_PX
    if (!dragged) expand()
  }
  const key = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    // Space would otherwise scroll the page.
    event.preventDefault()
    event.stopPropagation()
    expand()
  }
  return (
    <>
      {/* A button around the image would take its sizing away. */}
      {/* biome-ignore lint/a11y/useSemanticElements: see above */}
      <img
        {...image}
        alt={alt}
        // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: see above
        role="button"
        tabIndex={0}
        aria-label={`Expand ${alt || 'image'}`}
        className={classes(styles.expandable, className)}
        onPointerDown={press}
        onClick={click}
        onKeyDown={key}
      />
      {open && src && <ImageLightbox src={src} alt={alt} onClose={() => setOpen(false)} />}
    </>
  )
}
