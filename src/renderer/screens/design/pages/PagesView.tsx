import { DEVICE_RADII } from '@shared/studio/device-presentation.ts'
import { type ReactNode, useMemo } from 'react'
import { Button } from '../../../components/Button.tsx'
import { classes } from '../../../components/classes.ts'
import { Empty } from '../../../components/ReadState.tsx'
import { RetryButton } from '../../../components/RetryButton.tsx'
import { ArtboardExport } from '../canvas/ArtboardExport.tsx'
import { CanvasFrame } from '../canvas/CanvasFrame.tsx'
import { canvasGestureDocument, containPreviewScroll } from '../canvas/screen-document.ts'
import toolbar from '../canvas/toolbar.module.css'
import type { DesignScreen } from '../design-screen.ts'
import type { Documents } from '../documents.ts'
import { PannablePreviewFrame } from './PannablePreviewFrame.tsx'
import { PAGE_ZOOMS } from './page-zoom.ts'
import styles from './pages.module.css'

/** A page at least as wide fills the view, and scrolls inside its frame. */
const WIDE = 1024

/** One page at a time. */
export function PagesView({ screen, documents }: { screen: DesignScreen; documents: Documents }) {
  const { project, visiblePage: page, zoom, setZoom } = screen
  return (
    <div className={styles.view}>
      {project && page && page.projectionKind !== 'empty-page' && (
        <fieldset aria-label="Zoom" className={classes(toolbar.toolbar, styles.controls)}>
          <ArtboardExport projectId={project.id} page={page} />
          {PAGE_ZOOMS.map(preset => (
            <Button
              key={preset}
              variant="quiet"
              size="small"
              aria-pressed={zoom === preset}
              onClick={() => setZoom(preset)}
            >
              {preset * 100}%
            </Button>
          ))}
        </fieldset>
      )}
      <Page key={page?.id} screen={screen} documents={documents} />
    </div>
  )
}

function Page({ screen, documents }: { screen: DesignScreen; documents: Documents }) {
  const { project, visiblePage: page, zoom, setZoom, generation, snapshot } = screen
  const html = (page && documents.screens[page.id]) ?? ''
  const isWide = page !== null && page.width >= WIDE
  const pageId = page?.id ?? ''
  const document = useMemo(
    () => (isWide ? containPreviewScroll(html) : canvasGestureDocument(html, pageId)),
    [isWide, pageId, html],
  )
  if (!page)
    return (
      <Message
        title="No pages yet"
        action={
          !generation.busy &&
          snapshot.theme.source === null && (
            <Button onClick={() => screen.setDrawer('theme')}>Start from your product’s look</Button>
          )
        }
      >
        {generation.busy
          ? 'They appear here as the designer writes them.'
          : project && project.headCheckpoint !== null && !project.damaged
            ? 'Earlier ones are in History. Or describe a new page.'
            : 'Describe the first page or a complete flow.'}
      </Message>
    )
  if (page.unwritten) return <Message title={page.name}>Not drawn yet</Message>
  const error = documents.errors[page.id]
  // Until the designer is done, a part of it may only be missing yet.
  if (error && !generation.busy)
    return (
      <Message
        title="Page could not render"
        action={<RetryButton retry={() => documents.drawAgain(page.id)}>Draw again</RetryButton>}
      >
        {error}
      </Message>
    )
  if (page.projectionKind === 'empty-page')
    return (
      <Message title={page.name}>
        {generation.busy
          ? 'Its screens appear here as the designer writes them.'
          : 'This page is empty. Describe what it should show.'}
      </Message>
    )
  if (!html) return <Message title="Rendering page…" />

  const frame = {
    projectId: project?.id,
    document,
    title: page.name,
    className: styles.sheet,
    onStuck: () => documents.onStuck(html),
  }
  if (isWide) {
    const share = `${100 / zoom}%`
    return (
      <CanvasFrame {...frame} style={{ width: share, height: share, scale: zoom, transformOrigin: '0 0' }} />
    )
  }
  const { width, height } = page
  const radius = DEVICE_RADII[page.device?.platform ?? 'none']
  return (
    <PannablePreviewFrame
      width={width}
      height={height}
      radius={radius}
      zoom={zoom}
      bridgeId={page.id}
      fits={screen.isFitted}
      onZoom={setZoom}
    >
      <CanvasFrame
        {...frame}
        style={{ width, height, borderRadius: radius, scale: zoom, transformOrigin: '0 0' }}
      />
    </PannablePreviewFrame>
  )
}

const Message = ({ title, children, action }: { title: string; children?: string; action?: ReactNode }) => (
  <div className={styles.message}>
    <Empty title={title} action={action}>
      {children}
    </Empty>
  </div>
)
