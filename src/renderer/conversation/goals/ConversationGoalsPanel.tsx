import { ArrowLeft, Plus, X } from 'lucide-react'
import { Button, IconButton } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { isProposedGoal } from '../../data/work-items.model.ts'
import type { ConversationGoal, ConversationGoalsState } from './conversation-goals.ts'
import { GoalEditor } from './GoalEditor.tsx'
import { GoalStatusIcon } from './GoalStatusIcon.tsx'
import styles from './goals.module.css'

/** What the founder and the agent work toward: the checklist, or the goal that is being edited. */
export function ConversationGoalsPanel({
  goals,
  inline = false,
  onClose,
}: {
  goals: ConversationGoalsState
  /** Inside a place that has a heading and scrolls by itself. */
  inline?: boolean
  onClose?: () => void
}) {
  const { items, done, editing } = goals
  const ready = !goals.isPending && !goals.error
  return (
    <div className={styles.panel} data-inline={inline || undefined}>
      <div className={styles.head}>
        {editing ? (
          <Button variant="quiet" size="small" disabled={goals.actions.saving} onClick={goals.leave}>
            <ArrowLeft aria-hidden="true" />
            {editing.id ? 'Goals' : 'New goal'}
          </Button>
        ) : (
          <>
            {!inline && <h2>Goals</h2>}
            {items.length > 0 && (
              <span className={styles.count}>
                {done}/{items.length} done
              </span>
            )}
            <Button variant="quiet" size="small" disabled={!ready} onClick={goals.add} className={styles.add}>
              <Plus aria-hidden="true" />
              Add goal
            </Button>
          </>
        )}
        {onClose && !inline && (
          <IconButton label="Close goals" onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        )}
      </div>
      <div className={styles.body}>{editing ? <GoalEditor goals={goals} /> : <GoalList goals={goals} />}</div>
    </div>
  )
}

function GoalList({ goals }: { goals: ConversationGoalsState }) {
  if (goals.isPending) return <LoadingIndicator label="Loading goals…" />
  if (goals.error)
    return (
      <p role="alert" className={styles.failure}>
        Goals could not be loaded.
      </p>
    )
  if (goals.items.length === 0) return <p className={styles.note}>No goals yet.</p>
  return (
    <ul className={styles.goals}>
      {goals.items.map(goal => (
        <GoalRow key={goal.id} goal={goal} goals={goals} />
      ))}
    </ul>
  )
}

/** Where the next step is what the founder wants to know. */
const SHOW_NEXT = new Set(['in_progress', 'blocked', 'deferred', 'observing'])

function GoalRow({ goal, goals }: { goal: ConversationGoal; goals: ConversationGoalsState }) {
  const { title, goal: record } = goal.document
  const { keep, drop, deciding } = goals.decisions
  const proposed = isProposedGoal(record)
  if (!record) return null
  // A refusal shows in the list, which is read again.
  const settle = (decide: (id: string) => Promise<unknown>) => void decide(goal.id).catch(() => {})
  return (
    <li>
      <button
        type="button"
        className={styles.goal}
        data-state={record.state}
        onClick={() => goals.edit(goal)}
      >
        <GoalStatusIcon state={record.state} />
        <span className={styles.words}>
          <span className={styles.title}>{title}</span>
          {SHOW_NEXT.has(record.state) && record.nextStep && (
            <span className={styles.next} title={record.nextStep}>
              {record.nextStep}
            </span>
          )}
        </span>
        {proposed && <Chip tone="amb">Agent proposed</Chip>}
      </button>
      {proposed && (
        <div className={styles.decide}>
          <Button size="small" disabled={deciding} onClick={() => settle(drop)}>
            Drop
          </Button>
          <Button size="small" disabled={deciding} onClick={() => settle(keep)}>
            Keep
          </Button>
        </div>
      )}
    </li>
  )
}
