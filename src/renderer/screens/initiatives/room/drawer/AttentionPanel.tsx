import { Button } from '../../../../components/Button.tsx'
import { PromptCard } from '../../../../conversation/prompts/PromptCard.tsx'
import type { QueueItem } from '../../../../data/decision-queue.model.ts'
import { useRunPromptActions } from '../../../../data/decisions.data.ts'
import { counted } from '../../../../lib/counted.ts'
import { ActionRow, PlanChanges, useQueueWalk } from '../../../decisions/embed.ts'
import { useInRoom } from '../in-room.ts'
import { DesignTiles } from './DesignTiles.tsx'
import styles from './drawer.module.css'
import { blockedTasks } from './panels.ts'

/** Everything that waits for the founder, each thing once. */
export function AttentionPanel({ decisions, count }: { decisions: readonly QueueItem[]; count: number }) {
  const { mission, queue, openBuild } = useInRoom()
  const { answer, deciding } = useRunPromptActions()
  const shown = decisions.filter(item => queue.pending.includes(item))
  const putOff = decisions.length - shown.length
  const { panel, rowProps } = useQueueWalk(
    queue,
    shown.filter(({ action }) => action.type !== 'change_initiative_plan'),
  )
  const blocked = blockedTasks(mission)
  return (
    <section ref={panel} aria-label="Waiting" className={styles.waiting}>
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
      {shown.map(item =>
        item.action.type === 'change_initiative_plan' ? (
          <div key={item.id} id={`action-${item.id}`}>
            <PlanChanges items={[item]} queue={queue} />
          </div>
        ) : (
          <ActionRow key={item.id} {...rowProps(item)} />
        ),
      )}
      {putOff > 0 && <p className={styles.nothing}>{counted(putOff, 'decision')} put off for later</p>}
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
    </section>
  )
}

const OpenBuild = ({ onClick }: { onClick(): void }) => (
  <Button variant="quiet" size="small" onClick={onClick}>
    Open Build
  </Button>
)
