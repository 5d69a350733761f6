import styles from './Design.module.css'
import type { DesignScreen } from './design-screen.ts'
import { useDocuments } from './documents.ts'
import { PagesView } from './pages/PagesView.tsx'

/** The open project, as far as it has something to show. */
export function ProjectCanvas({ screen }: { screen: DesignScreen }) {
  const { project, view } = screen
  const documents = useDocuments(project?.id ?? '', view, screen.documentRevision)
  return (
    <div className={styles.canvas}>
      {view.kind === 'page' && <PagesView screen={screen} documents={documents} />}
    </div>
  )
}
