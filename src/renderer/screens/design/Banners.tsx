import { Exception } from '../../components/Exception.tsx'
import { Notice } from '../../components/Notice.tsx'
import type { DesignTalk } from './conversation/design-talk.ts'
import styles from './Design.module.css'
import type { DesignScreen } from './design-screen.ts'
import { ChangedSinceHandOff } from './projects/ChangedSinceHandOff.tsx'
import { ProjectRemarks } from './projects/ProjectRemarks.tsx'
import { OffTheme } from './theme/OffTheme.tsx'

export function Banners({ screen, talk }: { screen: DesignScreen; talk: DesignTalk }) {
  const { snapshot, project } = screen
  const isCandidate = project !== null && !project.draft && project.reviewStatus === 'needs_review'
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
      {project && <ChangedSinceHandOff project={project} />}
      <ProjectRemarks screen={screen} />
      <OffTheme screen={screen} talk={talk} />
    </div>
  )
}
