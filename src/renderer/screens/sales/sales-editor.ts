import type { SalesAudience, SalesLead } from '@quorvane/api-server'
import { type MouseEvent, useState } from 'react'
import { useNavigate } from 'react-router'
import { useFailureAt } from '../../data/drafts/late-failure.ts'
import { recordDrafts, useRecordEditor } from '../../data/drafts/record-editor.ts'
import type { useSalesActions } from '../../data/sales.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useLeaveGuard } from '../../lib/leave-guard.ts'
import { useScope } from '../../lib/scope.ts'
import { joinActivities } from './join-activities.ts'

interface Saved<Document> {
  id: string
  document: Document
}

interface Opened<Document> {
  /** Null for a new one. */
  record: Saved<Document> | null
  /** What a new one begins with. */
  start: Document
  actions: Pick<ReturnType<typeof useSalesActions>, 'save'>
  /** Why it can't be saved as it stands. */
  refusal(document: Document): string | null
  /** A new one was saved under this id. */
  onCreated?(id: string): void
}

const drafts = recordDrafts<SalesLead | SalesAudience>('qv:sales-record')

/** What a refusal may speak of: where a record stands, and the message that waits there. */
const standingOf = (document: SalesLead | SalesAudience | undefined) =>
  document
    ? [
        document.status,
        'stageId' in document && document.stageId,
        document.activities.find(({ kind }) => kind === 'draft')?.id,
      ].join()
    : ''

/** One lead or audience and what the founder changed of it. */
export function useSalesEditor<Document extends SalesLead | SalesAudience>(opened: Opened<Document>) {
  const { record, start, actions, refusal } = opened
  const [held, setHeld] = useState<string | null>(null)
  const navigate = useNavigate()
  const isHere = useScope()
  const editor = useRecordEditor<Document, Saved<Document>>({
    drafts: drafts as unknown as ReturnType<typeof recordDrafts<Document>>,
    draftId: record?.id ?? `new ${start.kind}`,
    record,
    start,
    fallback: 'The record could not be saved. Retry without losing this draft.',
    carry: (edits, from, newer) =>
      edits.activities
        ? {
            ...edits,
            activities: joinActivities(edits.activities, from.activities ?? [], newer.activities),
          }
        : edits,
    save: (document, requestId) =>
      actions.save({
        ...(record ? { recordId: record.id, expectedRevision: document.revision } : { requestId }),
        document: { ...document, title: document.title.trim() },
      }) as Promise<Saved<Document>>,
  })
  const { document, isDirty, setError } = editor
  const error = useFailureAt(standingOf(editor.record?.document), editor.error)
  useLeaveGuard(isDirty)

  function discard() {
    editor.discard()
    setHeld(null)
  }

  return {
    ...editor,
    error,
    isNew: record === null,
    /** Answers null when it was refused; the reason stands in `error`. */
    async attempt<Answer>(work: () => Promise<Answer>, fallback: string): Promise<Answer | null> {
      setError(null)
      try {
        return await work()
      } catch (cause) {
        setError(failureMessage(cause, fallback))
        return null
      }
    },
    async save(): Promise<Saved<Document> | null> {
      const why = refusal(document)
      setError(why)
      if (why) return null
      const stillHere = isHere()
      const saved = await editor.save()
      if (saved && !record) opened.onCreated?.(saved.id)
      if (saved && !record && stillHere())
        navigate(`/sales/${encodeURIComponent(saved.id)}`, { replace: true })
      return saved
    },
    /** Where the founder wanted to go. */
    held,
    /** For the clicks of a whole page: links within the application wait while something is unsaved. */
    holdLinks(event: MouseEvent) {
      const link = (event.target as Element).closest('a')
      const to = link?.getAttribute('href')
      if (!isDirty || !to || link?.target === '_blank' || !/^[#/]/.test(to)) return
      event.preventDefault()
      event.stopPropagation()
      setHeld(to.replace(/^#/, ''))
    },
    keepEditing: () => setHeld(null),
    discardAndLeave() {
      discard()
      if (held) navigate(held)
    },
  }
}
export type SalesEditor<Document extends SalesLead | SalesAudience> = ReturnType<
  typeof useSalesEditor<Document>
>
