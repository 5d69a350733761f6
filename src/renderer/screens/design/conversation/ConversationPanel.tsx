import { PanelLeftClose, PanelLeftOpen } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { IconButton } from '../../../components/Button.tsx'
import styles from './conversation.module.css'
import { boundedWidth, DEFAULT_WIDTH, MAX_WIDTH, MIN_WIDTH } from './panel-width.ts'

const KEY_STEP = 20

interface Props {
  hidden: boolean
  /** Stands in its head while it is open. */
  action: ReactNode
  children: ReactNode
}

/** The column beside the canvas; its right edge can be dragged. */
export function ConversationPanel({ hidden, action, children }: Props) {
  const panel = useRef<HTMLElement>(null)
  const [width, setWidth] = useState(DEFAULT_WIDTH)
  const [collapsed, setCollapsed] = useState(false)
  const resize = (next: number) =>
    setWidth(boundedWidth(next, panel.current?.parentElement?.clientWidth ?? 0))
  const drag = useRef<{ x: number; width: number } | null>(null)

  const label = collapsed ? 'Expand conversation' : 'Collapse conversation'
  return (
    <section
      ref={panel}
      aria-label="Conversation"
      hidden={hidden}
      className={styles.panel}
      data-collapsed={collapsed || undefined}
      style={{ width: collapsed ? 40 : width }}
    >
      <div className={styles.head}>
        {!collapsed && action}
        <IconButton label={label} onClick={() => setCollapsed(!collapsed)}>
          {collapsed ? <PanelLeftOpen aria-hidden="true" /> : <PanelLeftClose aria-hidden="true" />}
        </IconButton>
      </div>
      <div className={styles.content} hidden={collapsed}>
        {children}
      </div>
      {!collapsed && (
        // biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged
        <div
          role="separator"
          tabIndex={0}
          aria-orientation="vertical"
          aria-label="Resize conversation"
          aria-valuemin={MIN_WIDTH}
          aria-valuemax={MAX_WIDTH}
          aria-valuenow={width}
          title="Drag to resize · Double-click to reset"
          className={styles.handle}
          onDoubleClick={() => resize(DEFAULT_WIDTH)}
          onKeyDown={(press: KeyboardEvent) => {
            const step = { ArrowLeft: -KEY_STEP, ArrowRight: KEY_STEP }[press.key]
            if (!step) return
            press.preventDefault()
            resize(width + step)
          }}
          onPointerDown={(press: PointerEvent) => {
            if (press.button !== 0) return
            press.currentTarget.setPointerCapture(press.pointerId)
            drag.current = { x: press.clientX, width }
          }}
          onPointerMove={({ clientX }: PointerEvent) => {
            if (drag.current) resize(drag.current.width + clientX - drag.current.x)
          }}
          onLostPointerCapture={() => {
            drag.current = null
          }}
        />
      )}
    </section>
  )
}
