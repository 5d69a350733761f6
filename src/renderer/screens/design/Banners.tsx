import { Exception } from '../../components/Exception.tsx'
import { Notice } from '../../components/Notice.tsx'
import styles from './Design.module.css'
import type { DesignScreen } from './design-screen.ts'

export function Banners({ screen: { snapshot, project } }: { screen: DesignScreen }) {
  const isCandidate = project !== null && !project.draft && project.reviewStatus === 'needs_review'
  if (snapshot.ready && !isCandidate) return null
  return (
    <div className={styles.banners}>
      {!snapshot.ready && (
        <Exception>
          Studio is not ready. Sign in to Codex or Claude Code on this machine, then restart Quorvane.
        </Exception>
      )}
      {isCandidate && (
        <Notice tone="amb" actions="Refine it in chat before accepting">
          Visual review blocked · candidate design
        </Notice>
      )}
    </div>
  )
}
