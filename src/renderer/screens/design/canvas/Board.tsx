// The texts, arrows and screens of a page's board, in board pixels.
import { BOARD_STYLE as STYLE } from '@shared/studio/board.ts'
import type { StudioBoardLayout } from '@shared/studio/board-layout.ts'
import { ROUTE_LABEL } from '@shared/studio/board-routes.ts'
import { boardTextHeight } from '@shared/studio/board-text.ts'
import { DEVICE_RADII } from '@shared/studio/device-presentation.ts'
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import { type CSSProperties, memo, type ReactNode, useId } from 'react'
import { classes } from '../../../components/classes.ts'
import type { ColorMode } from '../../../lib/color-mode.ts'
import { ArtboardExport } from './ArtboardExport.tsx'
import styles from './canvas.module.css'

export type CanvasLayout = StudioBoardLayout<WorkspacePageEntry>
export type LaidOutScreen = CanvasLayout['screens'][number]

const at = (x: number, y: number, width?: number): CSSProperties => ({ left: x, top: y, width })

/** Everything but the screens: it changes with the board alone. */
export const BoardTexts = memo(({ layout }: { layout: CanvasLayout }) => {
  const { title, description, sections, notes } = layout
  const titleHeight = title ? boardTextHeight(title, STYLE.textWidth, STYLE.titleSize) + 16 : 0
  return (
    <>
      {title && (
        <h1 className={styles.boardTitle} style={at(STYLE.padding, STYLE.padding, STYLE.textWidth)}>
          {title}
        </h1>
      )}
      {description && (
        <p
          className={styles.boardText}
          style={at(STYLE.padding, STYLE.padding + titleHeight, STYLE.textWidth)}
        >
          {description}
        </p>
      )}
      {sections.map(section => (
        <div key={section.id} className={styles.place} style={at(section.x, section.y, section.width)}>
          {section.title && <h2 className={styles.sectionTitle}>{section.title}</h2>}
          {section.description && (
            <p
              className={styles.boardText}
              style={{
                top: section.title
                  ? boardTextHeight(section.title, section.width, STYLE.sectionSize) + 12
                  : 0,
                width: section.width,
              }}
            >
              {section.description}
            </p>
          )}
        </div>
      ))}
      <Connections layout={layout} />
      {notes.map(note => (
        <div
          key={`${note.x} ${note.y}`}
          className={styles.note}
          style={{ ...at(note.x, note.y, note.width), minHeight: note.height }}
        >
          {note.label && <b title={note.label}>{note.label}</b>}
          {note.text}
        </div>
      ))}
    </>
  )
})

function Connections({ layout: { width, height, connections } }: { layout: CanvasLayout }) {
  const arrow = useId()
  if (connections.length === 0) return null
  return (
    <svg
      role="img"
      aria-label="Screen connections"
      className={styles.connections}
      width={width}
      height={height}
    >
      <defs>
        <marker
          id={arrow}
          viewBox="0 0 10 10"
          refX="9"
          refY="5"
          markerWidth="7"
          markerHeight="7"
          orient="auto-start-reverse"
        >
          <path d="M 0 0 L 10 5 L 0 10 z" fill="currentColor" />
        </marker>
      </defs>
      {connections.map(({ path, label, x, y }) => (
        <g key={`${path} ${label}`}>
          <path d={path} fill="none" stroke="currentColor" strokeWidth="2" markerEnd={`url(#${arrow})`} />
          {label && (
            <foreignObject
              x={x - ROUTE_LABEL.width / 2}
              y={y}
              width={ROUTE_LABEL.width}
              height={(boardTextHeight(label, ROUTE_LABEL.width, ROUTE_LABEL.size) / STYLE.lineHeight) * 1.4}
            >
              <div className={styles.routeLabel}>{label}</div>
            </foreignObject>
          )}
        </g>
      ))}
    </svg>
  )
}

interface BoardScreenProps {
  screen: LaidOutScreen
  projectId: string | undefined
  colorMode: ColorMode
  isActive: boolean
  /** Its body is drawn here; otherwise the page beneath shows through, once it has drawn the screen. */
  body: 'card' | 'pending' | 'page'
  children: ReactNode
}

export const BoardScreen = ({ screen, projectId, colorMode, isActive, body, children }: BoardScreenProps) => (
  <figure
    data-screen={screen.id}
    aria-label={screen.name}
    className={classes(styles.place, styles.figure)}
    style={{ ...at(screen.x, screen.y, screen.width), height: screen.height }}
  >
    <div className={styles.label}>
      <span title={screen.name}>{screen.name}</span>
      {projectId && <ArtboardExport projectId={projectId} page={screen} colorMode={colorMode} />}
    </div>
    <div
      className={styles.screen}
      data-card={body === 'card' || undefined}
      data-pending={body === 'pending' || undefined}
      data-active={isActive || undefined}
      style={{ height: screen.height, borderRadius: DEVICE_RADII[screen.device?.platform ?? 'none'] }}
    >
      {children}
    </div>
    {screen.caption && (
      <figcaption className={styles.caption} style={{ top: screen.height + 16 }}>
        {screen.caption}
      </figcaption>
    )}
  </figure>
)
