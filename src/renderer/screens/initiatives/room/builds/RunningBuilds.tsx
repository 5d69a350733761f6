import type { InitiativeBuild } from '@quorvane/api-server'
import { Button } from '../../../../components/Button.tsx'
import { RunStatus } from '../../../../conversation/status/RunStatus.tsx'
import { Activity } from './BuildParts.tsx'
import { latestLine, progressOf } from './build-agents.ts'
import styles from './builds.module.css'

const AT_WORK = new Set<string | null>(['Running', 'Queued'])

/** Stays above the composer, so that live work doesn't scroll away with the conversation. */
export function RunningBuilds({
  builds,
  onOpen,
}: {
  builds: readonly InitiativeBuild[]
  onOpen(buildId: string): void
}) {
  const atWork = builds.filter(({ held, runStatus }) => !held && AT_WORK.has(runStatus))
  if (atWork.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: rows of live work, not a form's fields
    <div role="group" aria-label="Running Builds" className={styles.dock}>
      {atWork.map(build => {
        const line = latestLine(build)
        const severalTasks = build.total > 1
        const task = severalTasks && build.currentTask !== build.title && build.currentTask
        return (
          <div key={build.id} className={styles.dockRow}>
            <RunStatus status="BUILDING" />
            <span className={styles.title} title={build.title}>
              {build.title}
              {task && ` · ${task}`}
            </span>
            {severalTasks && <span className={styles.dim}>{progressOf(build)}</span>}
            <Button variant="quiet" size="small" onClick={() => onOpen(build.id)}>
              Open
            </Button>
            {line && <Activity line={line} />}
          </div>
        )
      })}
    </div>
  )
}
