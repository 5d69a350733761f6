import { useState } from 'react'
import { Button } from '../../../../components/Button.tsx'
import { PromptCard } from '../../../../conversation/prompts/PromptCard.tsx'
import type { QueueItem } from '../../../../data/decision-queue.model.ts'
import { useRunPromptActions } from '../../../../data/decisions.data.ts'
import { ActionRow, PlanChanges, useRefusedReturn } from '../../../decisions/embed.ts'
import { useInRoom } from '../in-room.ts'
import { DesignTiles } from './DesignTiles.tsx'
import styles from './drawer.module.css'
import { blockedTasks } from './panels.ts'

/** Everything that waits for the founder, each thing once. */
export function AttentionPanel({ decisions, count }: { decisions: readonly QueueItem[]; count: number }) {
  const { mission, queue, openBuild } = useInRoom()
  const { answer, deciding } = useRunPromptActions()
  const [rejecting, setRejecting] = useState<string | null>(null)
  useRefusedReturn(queue.refused, ({ actionId, decision }) => {
    document.getElementById(`action-${actionId}`)?.focus()
    if (decision === 'reject') setRejecting(actionId)
  })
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
      {decisions.map(item =>
        item.action.type === 'change_initiative_plan' ? (
          <div key={item.id} id={`action-${item.id}`}>
            <PlanChanges items={[item]} queue={queue} />
          </div>
        ) : (
          <ActionRow
            key={item.id}
            item={item}
            rejecting={rejecting === item.id}
            setRejecting={open => setRejecting(open ? item.id : null)}
            decisions={queue}
          />
        ),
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
