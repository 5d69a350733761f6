import type { WorkItem } from '@quorvane/api-server'
import { emptyWorkDocument, type GoalState, goalWorkStatus } from '@quorvane/operating-contracts'
import { useMemo, useState } from 'react'
import { openDraft } from '../../data/drafts/draft.ts'
import { useFailure } from '../../data/drafts/late-failure.ts'
import { ownDrafts, useOwnDraft, useOwnKey } from '../../data/drafts/own-drafts.ts'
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

/** What was written at each goal, and which of a conversation's is open. */
const edits = ownDrafts<ConversationGoal>('qv:goal')
const opened = ownDrafts<string>('qv:open-goal')

const isSame = (one: Document, other: Document) => JSON.stringify(one) === JSON.stringify(other)

/** An unsaved edit outlives a closed popover or drawer, and waits for a founder who looks elsewhere. */
export function useConversationGoals(missionId: string) {
  const { records, isPending, error } = useWorkItems()
  const actions = useWorkActions()
  const decisions = useGoalDecisions()
  const [failure, setFailure] = useFailure(`goals ${missionId}`)
  const keyOf = useOwnKey(edits.name)
  const draftOf = (goalId: string) => openDraft(edits, keyOf(`${missionId} ${goalId}`))
  const open = useOwnDraft(opened, missionId)
  const draft = useOwnDraft(edits, open.value === null ? null : `${missionId} ${open.value}`)
  const goals = useMemo(() => goalsOf(records, missionId), [records, missionId])
  const current = records.find(({ id }) => id === open.value)
  const [openedHere, setOpenedHere] = useState<string | null>(null)
  const isWritten = draft.value !== null && !isSame(draft.value.document, newGoal(missionId).document)
  // Untouched, it follows what becomes of it, and makes room for the list once the founder has looked elsewhere.
  const editing: ConversationGoal | null =
    isWritten || openedHere === missionId ? (draft.value ?? current ?? null) : null

  function begin(goalId: string) {
    setFailure(null)
    setOpenedHere(missionId)
    open.write(goalId)
  }
  function close() {
    setFailure(null)
    open.clear()
  }

  async function save(archived: boolean) {
    if (!editing) return
    const { id, requestId, document } = editing
    setFailure(null)
    try {
      const saved = await actions.save({
        ...(id ? { recordId: id, expectedRevision: document.revision } : { requestId }),
        document: { ...document, archived },
      })
      // What was typed meanwhile is an edit of what was saved.
      const typed = !archived && draft.value !== editing && draft.value
      const { revision } = saved.document
      draft.clear()
      if (!typed) return open.clear()
      draftOf(saved.id).write({ ...typed, id: saved.id, document: { ...typed.document, revision } })
      open.write(saved.id)
    } catch (cause) {
      setFailure(failureMessage(cause, 'Could not save this goal. Your edits are preserved.'))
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
    add() {
      const draft = draftOf('')
      if (!draft.value) draft.write(newGoal(missionId))
      begin('')
    },
    edit: ({ id }: ConversationGoal) => begin(id),
    /** Back to the list: what was written waits at its goal. */
    leave() {
      if (editing && isSame(editing.document, (current ?? newGoal(missionId)).document)) draft.clear()
      close()
    },
    cancel() {
      draft.clear()
      close()
    },
    /** Takes the place of what was typed. */
    loadLatest() {
      setFailure(null)
      setOpenedHere(missionId)
      draft.clear()
    },
    change(fields: Partial<Document>) {
      const latest = draft.value ?? editing
      // Emptied to be written anew, it stays open.
      setOpenedHere(missionId)
      if (latest) draft.write({ ...latest, document: { ...latest.document, ...fields } as Document })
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
