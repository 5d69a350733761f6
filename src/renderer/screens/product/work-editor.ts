import type { WorkItem } from '@quorvane/api-server'
import type { WorkDocument } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { useWorkActions, useWorkItem } from '../../data/work-items.data.ts'
import type { WorkStatus } from '../../data/work-items.model.ts'
import { keepDraft, storedDraft } from './work-draft.ts'

interface Opened {
  recordId: string | null
  draftKey: string
  /** What a new item begins with. */
  start: WorkDocument
  /** The status that the address asks for. It is shown, but no edit of the founder's yet. */
  askedStatus: WorkStatus | null
}

/** One work item and what the founder changed of it. Only those fields are theirs: all others follow the server. */
export function useWorkEditor({ recordId, draftKey, start, askedStatus }: Opened) {
  const { record, loading, error: readError, retry } = useWorkItem(recordId)
  const { save: send, saving, error } = useWorkActions()
  const [draft, setDraft] = useState(() => storedDraft(draftKey))
  // One for all tries: what a lost answer already made isn't made again.
  const [requestId] = useState(() => crypto.randomUUID())
  const [asked, setAsked] = useState(askedStatus)
  // The read that follows a save may take a moment.
  const [saved, setSaved] = useState<WorkItem | null>(null)
  const item = saved && saved.document.revision > (record?.document.revision ?? 0) ? saved : record

  const from = draft?.from ?? item?.document ?? start
  const document = { ...from, ...draft?.edits, ...(asked && { status: asked }) } as WorkDocument
  const isStale = Boolean(draft && item && !saving && item.document.revision > draft.from.revision)

  function edit(next: typeof draft) {
    setDraft(next)
    keepDraft(draftKey, next)
    setAsked(null)
  }

  return {
    item,
    loading,
    readError,
    document,
    /** What the server holds while the edits start from something older, and what keeping them would make of it. */
    newer: isStale
      ? { theirs: item!.document, mine: { ...item!.document, ...draft!.edits } as WorkDocument }
      : null,
    isDirty: draft !== null,
    saving,
    error,
    change: (fields: Partial<WorkDocument>) =>
      edit({ from, edits: { ...draft?.edits, ...(asked && { status: asked }), ...fields } }),
    takeServerVersion: () => edit(null),
    keepMine: () => draft && item && edit({ ...draft, from: item.document }),
    /** The saved item; null when it was refused, and then `error` says why. */
    async save(): Promise<WorkItem | null> {
      try {
        const stored = await send({
          ...(recordId ? { recordId, expectedRevision: from.revision } : { requestId }),
          document,
        })
        setSaved(stored)
        edit(null)
        return stored
      } catch {
        // Perhaps because a newer one is there.
        if (recordId) retry()
        return null
      }
    },
  }
}
export type WorkEditorState = ReturnType<typeof useWorkEditor>
