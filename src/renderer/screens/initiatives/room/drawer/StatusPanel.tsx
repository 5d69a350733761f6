import { isDiscussion } from '@quorvane/operating-contracts'
import { Button } from '../../../../components/Button.tsx'
import { Chip } from '../../../../components/Chip.tsx'
import { isRunning } from '../builds/build-agents.ts'
import { useInRoom } from '../in-room.ts'
import { DesignTiles } from './DesignTiles.tsx'
import styles from './drawer.module.css'

export function StatusPanel({ onArchive }: { onArchive(): void }) {
  const { mission, openBuild } = useInRoom()
  const inDiscussion = isDiscussion(mission.surface)
  const running = mission.runStatus === 'Running'
  const builds = mission.builds.filter(isRunning)
  return (
    <>
      <DesignTiles panel="Status" />
      <p>
        {inDiscussion ? 'Company discussion' : mission.standing}
        {running && ' · Running'}
      </p>
      {builds.length > 0 && (
        <section aria-label="Running now">
          <h3 className={styles.caption}>Running now</h3>
          {builds.map(build => (
            <div key={build.id} className={styles.row}>
              <Chip>Build</Chip>
              <span className={styles.words}>
                {build.title}
                {build.currentTask && <span className={styles.small}>{build.currentTask}</span>}
              </span>
              <Button variant="quiet" size="small" onClick={() => openBuild(build.id)}>
                Open →
              </Button>
            </div>
          ))}
        </section>
      )}
      {builds.length === 0 && !running && <p className={styles.dim}>Nothing running.</p>}
      {inDiscussion && !mission.closed && (
        <Button
          disabled={running}
          data-tooltip={running ? 'Stop or wait for the current turn before archiving' : undefined}
          onClick={onArchive}
          className={styles.archive}
        >
          Archive discussion
        </Button>
      )}
    </>
  )
}
