import { type CSSProperties, type ReactNode, type Ref, useEffect, useLayoutEffect, useRef } from 'react'
import styles from './Room.module.css'

export interface RoomProps {
  /** A `TopBar`. */
  bar: ReactNode
  streamLabel?: string
  streamRef?: Ref<HTMLElement>
  /** A stream that scrolls by itself, in place of the children. */
  stream?: ReactNode
  /** The composer, and above it what the agent waits for. */
  foot?: ReactNode
  /** A `Drawer` while one is open. */
  drawer?: ReactNode
  /** How wide a drawer is that stands beside the conversation, where the window has room for both. */
  beside?: number
  children?: ReactNode
}

/** A conversation that is worked in: the stream scrolls, what one writes stays below it, drawers lie over it. */
export const Room = ({
  bar,
  streamLabel = 'Conversation',
  streamRef,
  stream,
  foot,
  drawer,
  beside = 0,
  children,
}: RoomProps) => (
  <div className={styles.room}>
    {bar}
    <div
      className={styles.floor}
      data-beside={beside ? '' : undefined}
      style={{ '--beside': `${beside}px` } as CSSProperties}
    >
      {stream ?? (
        <section ref={streamRef} aria-label={streamLabel} tabIndex={-1} className={styles.stream}>
          <div className={styles.column}>{children}</div>
        </section>
      )}
      {foot && (
        <div className={styles.foot}>
          <div className={styles.column}>{foot}</div>
        </div>
      )}
      {drawer}
    </div>
  </div>
)

export interface EditorProps {
  /** A `TopBar` with the `SaveState` and the save button. */
  bar: ReactNode
  /** Notices above the form: a newer version, a refused save. */
  notices?: ReactNode
  /** Planning, links and other small fields; it moves below the rest where it is narrow. */
  side?: ReactNode
  /** The parts that the document is made of, to choose one from; they move above the rest where it is narrow. */
  parts?: ReactNode
  /** For a text that is read until it is edited. */
  isEditing?: boolean
  children: ReactNode
}

/** A document with its fields. The bar stays, the rest scrolls. */
export function Editor({ bar, notices, side, parts, isEditing, children }: EditorProps) {
  const told = useToldInView()
  const page = useTurnedTo(isEditing)
  return (
    <div className={styles.room}>
      {bar}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard */}
      <div ref={page} tabIndex={0} className={styles.page}>
        {notices && (
          <div ref={told} className={styles.notices}>
            {notices}
          </div>
        )}
        <div className={styles.editor} data-side={side ? '' : undefined} data-parts={parts ? '' : undefined}>
          {parts && <div className={styles.parts}>{parts}</div>}
          <div className={styles.fields}>{children}</div>
          {side && <div className={styles.fields}>{side}</div>}
        </div>
      </div>
    </div>
  )
}

/** The button that turns reading into writing, or ends it, goes: whoever pressed it goes on in the text. */
function useTurnedTo(isEditing: boolean | undefined) {
  const page = useRef<HTMLDivElement>(null)
  const was = useRef(isEditing)
  useLayoutEffect(() => {
    if (was.current === isEditing) return
    was.current = isEditing
    if (document.activeElement !== document.body) return
    const text = page.current?.querySelector('textarea')
    ;(text ?? page.current)?.focus({ preventScroll: true })
  }, [isEditing])
  return page
}

/** Save stands in the bar, from where its refusal may be scrolled away. Whoever writes isn't disturbed. */
function useToldInView() {
  const notices = useRef<HTMLDivElement>(null)
  const last = useRef<Element | null>(null)
  useEffect(() => {
    const alert = notices.current?.querySelector('[role=alert]') ?? null
    if (alert && alert !== last.current && !document.activeElement?.matches('input, textarea'))
      alert.scrollIntoView?.({ block: 'nearest' })
    last.current = alert
  })
  return notices
}
