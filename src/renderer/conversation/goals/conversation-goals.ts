import type { WorkItem } from '@quorvane/api-server'
import { emptyWorkDocument, type GoalState, goalWorkStatus } from '@quorvane/operating-contracts'
import { useMemo, useState } from 'react'
import { useGoalDecisions, useWorkActions, useWorkItems } from '../../data/work-items.data.ts'
import { failureMessage } from '../../lib/errors.ts'

/** A work item that carries a goal. */
export type ConversationGoal = Pick<WorkItem, 'id' | 'document'> & {
  createdAt?: string
  /** Of a new one: saved again after a lost answer, it stays one goal. */
  requestId?: string
}
type Document = ConversationGoal['document']

const createdAt = ({ createdAt }: { createdAt?: string }) => (createdAt ? Date.parse(createdAt) : 0)

/** The goals of one conversation, oldest first, and the one that is worked on now. */
function goalsOf(records: readonly WorkItem[], missionId: string) {
  const items = records
    .filter(({ document }) => document.missionId === missionId && document.goal && !document.archived)
    .toSorted((a, b) => createdAt(a) - createdAt(b))
  const first = (state: GoalState) => items.find(({ document }) => document.goal?.state === state)
  return {
    items,
    done: items.filter(({ document }) => document.goal?.state === 'done').length,
    active: first('in_progress') ?? first('blocked') ?? null,
  }
}

const newGoal = (missionId: string): ConversationGoal => ({
  id: '',
  requestId: crypto.randomUUID(),
  document: { ...emptyWorkDocument(), missionId, goal: { state: 'planned', nextStep: '' } },
})

/** Owned by whatever shows the goals: an unsaved edit outlives a closed popover or drawer. */
export function useConversationGoals(missionId: string) {
  const { records, isPending, error } = useWorkItems()
  const actions = useWorkActions()
  const decisions = useGoalDecisions()
  const [edit, setEdit] = useState({
    missionId,
    editing: null as ConversationGoal | null,
    failure: null as string | null,
  })
  if (edit.missionId !== missionId) setEdit({ missionId, editing: null, failure: null })
  const { editing, failure } = edit
  const goals = useMemo(() => goalsOf(records, missionId), [records, missionId])

  const open = (goal: ConversationGoal | null) => setEdit({ missionId, editing: goal, failure: null })
  const current = editing?.id ? records.find(({ id }) => id === editing.id) : undefined

  async function save(archived: boolean) {
    if (!editing) return
    const { id, requestId, document } = editing
    setEdit(latest => ({ ...latest, failure: null }))
    try {
      const saved = await actions.save({
        ...(id ? { recordId: id, expectedRevision: document.revision } : { requestId }),
        document: { ...document, archived },
      })
      setEdit(latest => {
        // Meanwhile another conversation may have been opened.
        if (latest.missionId !== missionId) return latest
        // What was typed meanwhile is an edit of what was saved.
        const typed = !archived && latest.editing !== editing && latest.editing
        const { revision } = saved.document
        const rest = typed && { ...typed, id: saved.id, document: { ...typed.document, revision } }
        return { ...latest, editing: rest || null }
      })
    } catch (cause) {
      const failure = failureMessage(cause, 'Could not save this goal. Your edits are preserved.')
      setEdit(latest => (latest.missionId === missionId ? { ...latest, failure } : latest))
    }
  }

  return {
    missionId,
    ...goals,
    isPending,
    error,
    actions,
    decisions,
    editing,
    failure,
    /** The goal was changed elsewhere since this edit began; its own save may be heard of before it is answered. */
    isStale:
      !actions.saving && Boolean(editing && current && current.document.revision > editing.document.revision),
    add: () => open(newGoal(missionId)),
    edit: (goal: ConversationGoal) => open(structuredClone(goal)),
    close: () => open(null),
    /** Takes the place of what was typed. */
    loadLatest: () => current && open(structuredClone(current)),
    change(fields: Partial<Document>) {
      setEdit(latest =>
        latest.editing
          ? {
              ...latest,
              editing: { ...latest.editing, document: { ...latest.editing.document, ...fields } as Document },
            }
          : latest,
      )
    },
    save: () => save(false),
    archive: () => save(true),
  }
}
export type ConversationGoalsState = ReturnType<typeof useConversationGoals>

/** A goal's state also says where its work item stands on the product board. */
export const withState = ({ goal }: Document, state: GoalState): Partial<Document> => ({
  status: goalWorkStatus(state),
  goal: { nextStep: '', ...goal, state },
})
