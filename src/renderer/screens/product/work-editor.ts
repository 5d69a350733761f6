import type { WorkItem } from '@quorvane/api-server'
import { emptyWorkDocument, type WorkDocument, workDocument } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { joinLists } from '../../data/drafts/join-lists.ts'
import { ownDrafts, useTakeAlong } from '../../data/drafts/own-drafts.ts'
import { recordDrafts, useRecordEditor } from '../../data/drafts/record-editor.ts'
import { useWorkActions, useWorkItem } from '../../data/work-items.data.ts'
import type { WorkEvidence, WorkStatus } from '../../data/work-items.model.ts'

const drafts = recordDrafts<WorkDocument>('qv:work-draft', stored =>
  stored.version === 1 && typeof stored.title === 'string'
    ? workDocument.parse({ ...emptyWorkDocument(), ...stored })
    : null,
)

/** A piece of evidence that is being written down. */
export const evidenceEntries = ownDrafts<WorkEvidence>('qv:work-evidence')

const named = (evidence: readonly WorkEvidence[] = []) =>
  evidence.map(one => ({ id: `${one.kind} ${one.ref}`, one }))

interface Opened {
  /** Null for new work. */
  recordId: string | null
  /** What a new item begins with. */
  start: WorkDocument
  /** The status that the address asks for. It is shown, but no edit of the founder's yet. */
  askedStatus: WorkStatus | null
}

/** New work has a draft for each kind, initiative and parent. */
function newWorkId({ kind, missionId, parentId }: WorkDocument): string {
  return `new:${[kind, missionId ?? 'standalone', parentId ?? 'root'].map(encodeURIComponent).join(':')}`
}

/** One work item and what the founder changed of it. */
export function useWorkEditor({ recordId, start, askedStatus }: Opened) {
  const { record, loading, error: readError, retry } = useWorkItem(recordId)
  const { save } = useWorkActions()
  const [asked, setAsked] = useState(askedStatus)
  const takeAlong = useTakeAlong(evidenceEntries)
  const draftId = recordId ?? newWorkId(start)
  const editor = useRecordEditor<WorkDocument, WorkItem>({
    drafts,
    draftId,
    record,
    start,
    fallback: 'The work could not be saved.',
    // A customer who joined meanwhile waits for it too, and what its Build left shows how far it is.
    carry: (edits, from, newer) =>
      edits.evidence
        ? {
            ...edits,
            evidence: joinLists(named(edits.evidence), named(from.evidence), named(newer.evidence)).map(
              ({ one }) => one,
            ),
          }
        : edits,
    save: (document, requestId) =>
      save({
        ...(recordId ? { recordId, expectedRevision: document.revision } : { requestId }),
        document,
      }),
  })
  const also = asked ? { status: asked } : {}
  return {
    ...editor,
    draftId,
    item: editor.record,
    loading,
    readError,
    document: { ...editor.document, ...also },
    asked,
    ask: setAsked,
    change(fields: Partial<WorkDocument>) {
      editor.change({ ...also, ...fields })
      setAsked(null)
    },
    /** The saved item; null when it was refused, and then `error` says why. */
    async save(status = asked): Promise<WorkItem | null> {
      const saved = await editor.save(status ? { status } : {})
      if (saved && !recordId) takeAlong(draftId, saved.id)
      if (saved) setAsked(null)
      // Perhaps a newer one is there.
      else if (recordId) retry()
      return saved
    },
  }
}
export type WorkEditorState = ReturnType<typeof useWorkEditor>
