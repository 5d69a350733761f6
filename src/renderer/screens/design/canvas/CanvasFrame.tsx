import { type CSSProperties, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { classes } from '../../../components/classes.ts'
import { desktopBridge } from '../../../lib/desktop.ts'
import styles from './canvas.module.css'

export interface CanvasFrameProps {
  /** Without it, or without the desktop application, the document is written into the frame itself. */
  projectId?: string | undefined
  document: string
  title: string
  className?: string | undefined
  style?: CSSProperties | undefined
  /** Called with each frame that comes; the function it answers is called when that frame goes. */
  frameRef?: ((frame: HTMLIFrameElement) => () => void) | undefined
  onLoad?: ((frame: HTMLIFrameElement) => void) | undefined
  /** A script of the document never came to its end, and was ended. */
  onStuck?: (() => void) | undefined
}

/**
 * Shows a document of the studio, isolated from the application; it fills the positioned element around it. The
 * application's own content policy would keep the document's scripts from running, so that a page of the studio
 * takes it in.
 */
export function CanvasFrame(props: CanvasFrameProps) {
  const { projectId, document, title, className, style, frameRef, onLoad } = props
  const loader = projectId && desktopBridge()?.canvasFrameHost(projectId)
  if (loader) return <LoadedFrames key={loader} {...props} loader={loader} />
  return (
    <iframe
      title={title}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      srcDoc={document}
      className={classes(styles.frame, className)}
      style={style}
      ref={frame => (frame ? frameRef?.(frame) : undefined)}
      onLoad={event => onLoad?.(event.currentTarget)}
    />
  )
}

interface Loading extends CanvasFrameProps {
  loader: string
}

interface Numbered {
  id: number
  document: string
}

/**
 * Each document gets a frame of its own; the former stays in sight until the next one has drawn itself. What comes
 * meanwhile waits its turn: an author who writes faster than a large page loads would otherwise never be seen.
 */
function LoadedFrames({ document, ...props }: Loading) {
  const [{ shown, next }, setFrames] = useState<{ shown: Numbered; next: Numbered | null }>(() => ({
    shown: { id: 0, document },
    next: null,
  }))
  if (!next && shown.document !== document) setFrames({ shown, next: { id: shown.id + 1, document } })
  return (next ? [shown, next] : [shown]).map(one => (
    <LoadedFrame
      key={one.id}
      {...props}
      document={one.document}
      isWaiting={one === next}
      onDrawn={() => setFrames(frames => (frames.next === one ? { shown: one, next: null } : frames))}
    />
  ))
}

/** What a document has drawn still has to reach the window. */
const PAINTING_MS = 100
/** A document that is never done must not keep later ones waiting. */
const LONGEST_MS = 15_000

function LoadedFrame({
  loader,
  document,
  title,
  className,
  style,
  frameRef,
  onLoad,
  onStuck,
  isWaiting,
  onDrawn,
}: Loading & { isWaiting: boolean; onDrawn(): void }) {
  const ref = useRef<HTMLIFrameElement>(null)
  const [isLoaded, setIsLoaded] = useState(false)
  const come = useEffectEvent((frame: HTMLIFrameElement) => frameRef?.(frame))
  const loaded = useEffectEvent((frame: HTMLIFrameElement) => onLoad?.(frame))
  const stuck = useEffectEvent(() => onStuck?.())
  const drawn = useEffectEvent(onDrawn)
  // In time to see whether a frame that goes has the focus.
  useLayoutEffect(() => {
    const frame = ref.current!
    const go = come(frame)
    let drawing = setTimeout(() => {
      setIsLoaded(true)
      drawn()
    }, LONGEST_MS)
    const hear = ({ source, data }: MessageEvent) => {
      const page = frame.contentWindow
      if (!page || source !== page) return
      if (data?.type === 'quorvane:frame-ready')
        page.postMessage({ type: 'quorvane:frame-document', html: document }, '*')
      if (data?.type === 'quorvane:frame-stuck') stuck()
      if (data?.type === 'quorvane:frame-loaded') {
        loaded(frame)
        setIsLoaded(true)
      }
      if (data?.type !== 'quorvane:frame-drawn') return
      clearTimeout(drawing)
      drawing = setTimeout(drawn, PAINTING_MS)
    }
    window.addEventListener('message', hear)
    return () => {
      window.removeEventListener('message', hear)
      clearTimeout(drawing)
      go?.()
    }
  }, [document])
  return (
    <iframe
      ref={ref}
      title={title}
      src={loader}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      className={classes(styles.frame, className)}
      // Drawn, but unseen until it stands in its place: a frame that isn't drawn at all never gets there.
      style={isWaiting || !isLoaded ? { ...style, opacity: 0, pointerEvents: 'none' } : style}
    />
  )
}
