import { GOAL_STATES, type GoalState } from '@quorvane/operating-contracts'
import { Button } from '../../components/Button.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../components/fields/TextField.tsx'
import { Notice } from '../../components/Notice.tsx'

import { type ConversationGoalsState, withState } from './conversation-goals.ts'
import { EvidenceFields } from './EvidenceFields.tsx'
import { STATE_LABEL } from './GoalStatusIcon.tsx'
import styles from './goals.module.css'

const STATE_OPTIONS = GOAL_STATES.map(value => ({ value, label: STATE_LABEL[value] }))

const STATE_NOTE: Partial<Record<GoalState, string>> = {
  deferred: 'The agent leaves this goal deferred until you resume it.',
  observing: 'Monitoring is in place; the desired outcome still needs evidence.',
}

export function GoalEditor({ goals }: { goals: ConversationGoalsState }) {
  const { editing, isStale, change, failure } = goals
  const { saving } = goals.actions
  if (!editing?.document.goal) return null
  const { id, document } = editing
  const { goal } = editing.document
  return (
    <form
      className={styles.editor}
      onSubmit={event => {
        event.preventDefault()
        // A form around the panel is not this one.
        event.stopPropagation()
        if (!isStale && !saving) void goals.save()
      }}
    >
      {isStale && (
        <Notice
          tone="amb"
          actions={
            <Button size="small" onClick={goals.loadLatest}>
              Load latest version
            </Button>
          }
        >
          This goal changed elsewhere. Your edits are preserved.
        </Notice>
      )}
      <TextField
        label="Goal"
        required
        maxLength={160}
        autoFocus
        value={document.title}
        onChange={event => change({ title: event.target.value })}
      />
      <TextArea
        label="Desired outcome"
        rows={1}
        placeholder="What result would satisfy this goal?"
        value={document.outcome}
        onChange={event => change({ outcome: event.target.value })}
      />
      <SelectField
        label="Goal state"
        value={goal.state}
        options={STATE_OPTIONS}
        hint={STATE_NOTE[goal.state]}
        onChange={state => change(withState(document, state as GoalState))}
      />
      <TextArea
        label="Next step"
        rows={1}
        placeholder="The next concrete step, or what is blocking progress"
        value={goal.nextStep}
        onChange={event => change({ goal: { ...goal, nextStep: event.target.value } })}
      />
      <TextArea
        label="Result"
        rows={1}
        placeholder="What actually happened?"
        required={goal.state === 'done'}
        value={document.completionSummary}
        onChange={event => change({ completionSummary: event.target.value })}
      />
      <EvidenceFields evidence={document.evidence} onChange={evidence => change({ evidence })} />
      {failure && (
        <p role="alert" className={styles.failure}>
          {failure}
        </p>
      )}
      <div className={styles.buttons}>
        {id && (
          <Button disabled={saving || isStale} onClick={goals.archive} className={styles.archive}>
            Archive goal
          </Button>
        )}
        <Button disabled={saving} onClick={goals.cancel}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" disabled={isStale} busy={saving} busyLabel="Saving…">
          Save goal
        </Button>
      </div>
    </form>
  )
}
