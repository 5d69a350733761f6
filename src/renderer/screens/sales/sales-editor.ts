import type { SalesAudience, SalesLead } from '@quorvane/api-server'
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import type { useSalesActions } from '../../data/sales.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScope } from '../../lib/scope.ts'
import { unsavedTexts } from '../../lib/unsaved.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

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
}

/** What the founder changed of one revision, carried over to a later one. */
function onTopOf<Document extends SalesLead | SalesAudience>(
  next: Document,
  before: Document,
  written: Document,
): Document {
  const changed = Object.entries(written).filter(
    ([field, value]) => JSON.stringify(value) !== JSON.stringify(before[field]),
  )
  const added = written.activities.filter(({ id }) => !before.activities.some(one => one.id === id))
  return {
    ...next,
    ...Object.fromEntries(changed),
    revision: next.revision,
    activities: [...next.activities, ...added],
  }
}

const drafts = unsavedTexts<SalesLead | SalesAudience>('sales record')

/**
 * One lead or audience and what the founder changed of it. Edits stay while they look elsewhere, and are never saved
 * over a newer revision.
 */
export function useSalesEditor<Document extends SalesLead | SalesAudience>(opened: Opened<Document>) {
  const { record, start, actions, refusal } = opened
  const slug = useWorkspace()?.workspaceSlug ?? ''
  const key = record?.id ?? `new ${start.kind}`
  const draft = drafts.useAll(slug).get(key) as Document | undefined
  // The read that follows a save may take a moment.
  const [answered, setAnswered] = useState<Saved<Document> | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [held, setHeld] = useState<string | null>(null)
  const navigate = useNavigate()
  const isHere = useScope()

  const stored = answered && answered.document.revision > (record?.document.revision ?? 0) ? answered : record
  const document = draft ?? stored?.document ?? start
  const isDirty = draft !== undefined

  const latest = useRef(draft)
  useLayoutEffect(() => {
    latest.current = draft
  })
  useEffect(() => {
    if (!isDirty) return
    const refuse = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', refuse)
    return () => window.removeEventListener('beforeunload', refuse)
  }, [isDirty])

  const discard = () => {
    drafts.drop(slug, key)
    setError(null)
    setHeld(null)
  }

  /** Answers null when it was refused; the reason stands in `error`. */
  async function attempt<Answer>(work: () => Promise<Answer>, fallback: string): Promise<Answer | null> {
    setError(null)
    try {
      return await work()
    } catch (cause) {
      setError(failureMessage(cause, fallback))
      return null
    }
  }

  return {
    document,
    isNew: record === null,
    isDirty,
    /** The stored revision moved on while the founder was writing. */
    isBehind: isDirty && stored !== null && stored.document.revision > document.revision,
    error,
    attempt,
    change(fields: Partial<Document>) {
      setError(null)
      drafts.keep(slug, key, { ...document, ...fields })
    },
    /** Takes what the server has just answered as the present state. */
    adopt(next: Saved<Document>) {
      setAnswered(next)
      const written = latest.current
      discard()
      if (written && stored) drafts.keep(slug, key, onTopOf(next.document, stored.document, written))
    },
    async save(): Promise<Saved<Document> | null> {
      const why = refusal(document)
      setError(why)
      if (why) return null
      const stillHere = isHere()
      const saved = (await attempt(
        () =>
          actions.save({
            ...(stored && { recordId: stored.id, expectedRevision: document.revision }),
            document: { ...document, title: document.title.trim() },
          }),
        'The record could not be saved. Retry without losing this draft.',
      )) as Saved<Document> | null
      if (!saved) return null
      setAnswered(saved)
      const now = latest.current
      // What was written meanwhile goes on from the saved revision.
      if (now && now !== draft) drafts.keep(slug, saved.id, { ...now, revision: saved.document.revision })
      if (!now || now === draft || saved.id !== key) drafts.drop(slug, key)
      if (!record && stillHere()) navigate(`/sales/${encodeURIComponent(saved.id)}`, { replace: true })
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
    loadSaved: discard,
  }
}
export type SalesEditor<Document extends SalesLead | SalesAudience> = ReturnType<
  typeof useSalesEditor<Document>
>
