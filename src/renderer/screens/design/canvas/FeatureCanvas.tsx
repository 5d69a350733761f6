import type { ScreenRenderStatus } from '@shared/page-bridge.ts'
import type { StudioBoard } from '@shared/studio/board.ts'
import { layoutStudioBoard } from '@shared/studio/board-layout.ts'
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import type { StudioSelection } from '@shared/studio/selection.ts'
import { memo, useEffect, useMemo } from 'react'
import { RetryButton } from '../../../components/RetryButton.tsx'
import type { ColorMode } from '../../../lib/color-mode.ts'
import { BoardScreen, BoardTexts, type LaidOutScreen } from './Board.tsx'
import { CanvasFrame } from './CanvasFrame.tsx'
import { CanvasToolbar } from './CanvasToolbar.tsx'
import styles from './canvas.module.css'
import { useFeatureCanvas } from './feature-canvas.ts'
import { canvasGestureDocument } from './screen-document.ts'

export interface FeatureCanvasProps {
  /** Gives the documents their own policy, and offers to export them. */
  projectId?: string
  pages: WorkspacePageEntry[]
  /** By screen id; shown where there is no page document. */
  documents: Record<string, string>
  errors: Record<string, string>
  board?: StudioBoard | undefined
  /** All screens in one document beneath the board: much the fastest way to show many. */
  pageDocument?: string | undefined
  /** Told which document has a script that never comes to its end. */
  onStuck?: ((document: string) => void) | undefined
  /** Offered with a screen's error. */
  onDrawAgain?: ((screenId: string) => unknown) | undefined
  zoom: number
  onZoom(scale: number): void
  colorMode?: ColorMode
  selecting?: boolean
  onSelecting?(on: boolean): void
  onSelect?(selection: StudioSelection): void
  /** Told which of its screens is worked in, if any. */
  onActive?: ((screenId: string | null) => void) | undefined
}

/** All screens of a page on one board that is panned and zoomed; one screen at a time can be worked in. */
export const FeatureCanvas = memo((props: FeatureCanvasProps) => {
  const { projectId, pages, documents, errors, pageDocument, onStuck, onDrawAgain, zoom, onZoom } = props
  const { colorMode = 'light', selecting = false, onSelecting, onSelect, onActive } = props
  const board = props.board ?? pages[0]?.page?.board
  const layout = useMemo(() => layoutStudioBoard(pages, board), [pages, board])
  const isPage = pageDocument !== undefined
  const canvas = useFeatureCanvas({
    layout,
    isPage,
    zoom,
    onZoom,
    colorMode,
    selecting,
    onSelecting,
    onSelect,
  })
  const { activeId, statuses } = canvas
  const active = pages.find(({ id }) => id === activeId)
  const shownId = active?.id ?? null
  useEffect(() => {
    onActive?.(shownId)
    return () => onActive?.(null)
  }, [onActive, shownId])

  return (
    <section aria-label="Feature canvas" className={styles.canvas}>
      {/* biome-ignore lint/a11y/useSemanticElements: no part of a form */}
      <div
        ref={canvas.viewport}
        role="group"
        aria-label="Board, moved by the arrow keys"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what moves by keys must be in reach of them
        tabIndex={0}
        className={styles.viewport}
        data-page={isPage || undefined}
        {...canvas.gestures}
      >
        {isPage && (
          <CanvasFrame
            projectId={projectId}
            title="Page"
            document={pageDocument}
            style={{
              colorScheme: colorMode,
              pointerEvents: activeId !== null || selecting ? 'auto' : 'none',
            }}
            frameRef={frame => canvas.addFrame(frame, null)}
            onLoad={canvas.pageLoaded}
            onStuck={() => onStuck?.(pageDocument)}
          />
        )}
        <div
          ref={canvas.world}
          className={styles.world}
          style={{ width: layout.width, height: layout.height }}
        >
          <BoardTexts layout={layout} />
          {layout.screens.map(screen => (
            <Screen
              key={screen.id}
              screen={screen}
              projectId={projectId}
              colorMode={colorMode}
              isActive={screen.id === activeId}
              isPage={isPage}
              status={Object.hasOwn(statuses, screen.id) ? statuses[screen.id] : undefined}
              document={documents[screen.id]}
              error={errors[screen.id]}
              addFrame={canvas.addFrame}
              onLoad={canvas.screenLoaded}
              onStuck={onStuck}
              onDrawAgain={onDrawAgain}
            />
          ))}
        </div>
      </div>
      <CanvasToolbar
        projectId={projectId}
        active={active}
        colorMode={colorMode}
        zoom={zoom}
        onFit={canvas.fit}
        onZoom={canvas.choose}
        selecting={selecting}
        onSelecting={isPage && onSelect ? onSelecting : undefined}
      />
    </section>
  )
})

interface ScreenProps {
  screen: LaidOutScreen
  projectId: string | undefined
  colorMode: ColorMode
  isActive: boolean
  isPage: boolean
  /** What the page says of the screen; nothing until it has drawn it. */
  status: ScreenRenderStatus | undefined
  document: string | undefined
  error: string | undefined
  addFrame(frame: HTMLIFrameElement, screenId: string): () => void
  onLoad(): void
  onStuck: FeatureCanvasProps['onStuck']
  onDrawAgain: FeatureCanvasProps['onDrawAgain']
}

/** Drawn again only with a change of its own: a board has hundreds, and their owner hears of every zoom. */
const Screen = memo((props: ScreenProps) => {
  const { screen, projectId, colorMode, isActive, isPage, status } = props
  const isDrawn = status && !screen.unwritten
  const body = isPage ? (isDrawn ? 'page' : 'pending') : 'card'
  return (
    <BoardScreen {...{ screen, projectId, colorMode, isActive, body }}>
      <ScreenBody {...props} />
    </BoardScreen>
  )
})

function ScreenBody(props: ScreenProps) {
  const { screen, isPage, status, document, error, onDrawAgain } = props
  if (screen.unwritten) return <p>Not drawn yet</p>
  if (isPage && status) return status.state === 'error' ? <p role="alert">{status.message}</p> : null
  if (!isPage && error)
    return (
      <p role="alert">
        {error}
        {onDrawAgain && <RetryButton retry={() => onDrawAgain(screen.id)}>Draw again</RetryButton>}
      </p>
    )
  if (!isPage && screen.artboard) return <p role="status">Canvas page unavailable</p>
  if (isPage || document === undefined) return <p>Rendering screen…</p>
  return <ScreenFrame {...props} id={screen.id} name={screen.name} document={document} />
}

interface ScreenFrameProps extends Pick<ScreenProps, 'projectId' | 'addFrame' | 'onLoad' | 'onStuck'> {
  id: string
  name: string
  document: string
}

function ScreenFrame({ projectId, id, name, document, addFrame, onLoad, onStuck }: ScreenFrameProps) {
  const wrapped = useMemo(() => canvasGestureDocument(document, id), [document, id])
  return (
    <CanvasFrame
      projectId={projectId}
      title={name}
      document={wrapped}
      frameRef={frame => addFrame(frame, id)}
      onLoad={onLoad}
      onStuck={() => onStuck?.(document)}
    />
  )
}
