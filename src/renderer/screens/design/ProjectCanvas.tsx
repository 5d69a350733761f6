import { useState } from 'react'
import { FeatureCanvas } from './canvas/FeatureCanvas.tsx'
import styles from './Design.module.css'
import type { DesignScreen } from './design-screen.ts'
import { type Documents, useDocuments } from './documents.ts'
import { PagesView } from './pages/PagesView.tsx'
import type { ProjectView } from './project-view.ts'

/** The open project, as far as it has something to show. */
export function ProjectCanvas({ screen }: { screen: DesignScreen }) {
  const { project, view } = screen
  const documents = useDocuments(project?.id ?? '', view, screen.documentRevision)
  return (
    <div className={styles.canvas}>
      {view.kind === 'page' || view.pages.length === 0 || !project ? (
        <PagesView screen={screen} documents={documents} />
      ) : (
        <Feature
          key={`${project.id} ${view.pageId}`}
          screen={screen}
          projectId={project.id}
          view={view}
          documents={documents}
        />
      )}
    </div>
  )
}

interface FeatureProps {
  screen: DesignScreen
  projectId: string
  view: Extract<ProjectView, { kind: 'feature' }>
  documents: Documents
}

/** The dark rendering is a document of its own: the light one stays until it has been read. */
function Feature({ screen, projectId, view, documents }: FeatureProps) {
  const next = { view, documents, mode: screen.mode }
  const [shown, setShown] = useState(next)
  const isRead = documents.page !== undefined || shown.documents.page === undefined
  const current = isRead ? next : shown
  if (isRead && (shown.view !== view || shown.documents.page !== documents.page)) setShown(next)
  return (
    <FeatureCanvas
      projectId={projectId}
      pages={current.view.pages}
      board={current.view.board}
      documents={current.documents.screens}
      errors={current.documents.errors}
      pageDocument={current.documents.page ?? undefined}
      onStuck={documents.onStuck}
      onDrawAgain={documents.drawAgain}
      zoom={screen.zoom}
      onZoom={screen.setZoom}
      colorMode={current.mode}
      selecting={screen.selecting}
      onSelecting={screen.setSelecting}
      onSelect={screen.addSelection}
      onActive={screen.setActiveScreenId}
    />
  )
}
