import { Button } from '../../../../components/Button.tsx'
import { PromptCard } from '../../../../conversation/prompts/PromptCard.tsx'
import { useRunPromptActions } from '../../../../data/decisions.data.ts'
import { useInRoom } from '../in-room.ts'
import { DecisionQueue } from '../parts.tsx'
import { DesignTiles } from './DesignTiles.tsx'
import styles from './drawer.module.css'
import { blockedTasks } from './panels.ts'

/** Everything that waits for the founder, each thing once. */
export function AttentionPanel({ count }: { count: number }) {
  const { mission, queue, openBuild } = useInRoom()
  const { answer, deciding } = useRunPromptActions()
  const blocked = blockedTasks(mission)
  return (
    <>
      {queue.error && (
        <p role="alert" className={styles.error}>
          {queue.error}
        </p>
      )}
      {mission.pendingPrompts.map(prompt => (
        <div key={prompt.id}>
          {prompt.build && (
            <p className={styles.from}>
              <span>From Build · {prompt.build.title}</span>
              <OpenBuild onClick={() => openBuild(prompt.build!.id)} />
            </p>
          )}
          <PromptCard prompt={prompt} deciding={deciding} onDecide={given => answer(prompt.id, given)} />
        </div>
      ))}
      {queue.all.some(item => item.missionId === mission.id && !queue.decided.has(item.id)) && (
        <DecisionQueue missionId={mission.id} />
      )}
      {blocked.length > 0 && (
        <section id="initiative-blockers" aria-label="Blocked Build tasks" className={styles.tile}>
          <h3>Blocked Build tasks</h3>
          {blocked.map(({ task, build }, index) => (
            <p key={index} className={styles.from}>
              <span>
                {task} · {build.title}
              </span>
              <OpenBuild onClick={() => openBuild(build.id)} />
            </p>
          ))}
        </section>
      )}
      <DesignTiles panel="Needs attention" />
      {count === 0 && <p className={styles.nothing}>✓ Nothing needs your attention.</p>}
    </>
  )
}

const OpenBuild = ({ onClick }: { onClick(): void }) => (
  <Button variant="quiet" size="small" onClick={onClick}>
    Open Build
  </Button>
)
