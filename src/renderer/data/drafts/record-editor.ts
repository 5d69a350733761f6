import { useEffect, useEffectEvent, useState } from 'react'
import { failureMessage } from '../../lib/errors.ts'
import type { Area } from '../../lib/stored.ts'
import { type Draft, openDraft } from './draft.ts'
import { setFailure, useFailure } from './late-failure.ts'
import { type OwnDrafts, ownDrafts, useOwnDraft, useOwnKey } from './own-drafts.ts'

/** Numbers rise with each version; a text only says whether it is another one. */
interface Versioned {
  revision: number | string
}

interface Saved<Document> {
  id: string
  document: Document
}

/** What the founder changed, and the version that they changed. All other fields follow the server. */
export interface Edits<Document> {
  from: Document
  edits: Partial<Document>
  /** The same for every try to create a record: what a lost answer already made isn't made again. */
  requestId: string
}

/** A text that can't be used answers null. */
type Reader<Document> = (stored: Record<string, unknown>) => Document | null

/** The whole document as it would be saved, with what stood in the edited fields before. */
export function recordDrafts<Document extends Versioned>(
  name: string,
  read: Reader<Document> = stored => stored as unknown as Document,
  area?: Area,
): OwnDrafts<Edits<Document>> {
  return {
    ...ownDrafts(name, area),
    write: ({ from, edits, requestId }) =>
      JSON.stringify({
        ...from,
        ...edits,
        editedFields: Object.keys(edits),
        before: pick(from, Object.keys(edits)),
        requestId,
      }),
    read(text) {
      try {
        const { editedFields, before, requestId, ...stored } = JSON.parse(text)
        const document = read(stored)
        if (!document) return null
        const names: string[] = Array.isArray(editedFields) ? editedFields : Object.keys(document)
        const rest = Object.entries(document).filter(([name]) => name === 'revision' || !names.includes(name))
        return {
          from: { ...Object.fromEntries(rest), ...before } as Document,
          edits: pick(
            document,
            names.filter(name => name !== 'revision'),
          ),
          requestId: requestId ?? crypto.randomUUID(),
        }
      } catch {
        return null
      }
    },
  }
}

const pick = <Document extends object>(document: Document, names: readonly string[]) =>
  Object.fromEntries(names.map(name => [name, document[name as keyof Document]])) as Partial<Document>

const isEmpty = (edits: object) => Object.keys(edits).length === 0
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** The edits that still say something else than the document. */
const differing = <Document extends object>(edits: Partial<Document>, document: Partial<Document>) =>
  pick(
    edits,
    Object.keys(edits).filter(
      name => !isSame(edits[name as keyof Document], document[name as keyof Document]),
    ),
  ) as Partial<Document>

interface Opened<Document extends Versioned, Record extends Saved<Document>> {
  drafts: OwnDrafts<Edits<Document>>
  /** Of the record; for a new one, a name of its own. Null keeps the edits in this view alone. */
  draftId: string | null
  /** As last read; null for a new one. */
  record: Record | null | undefined
  /** What a new one begins with. */
  start: Document
  /** `document.revision` is the one that the edits start from: the server refuses any other. */
  save(document: Document, requestId: string): Promise<Record>
  /** What is said of a failure without words. */
  fallback: string
  /** How the edits go on top of a newer version, where more is to be kept than the fields that were changed. */
  carry?(edits: Partial<Document>, from: Document, newer: Document): Partial<Document>
}

/**
 * One record and what the founder changed of it. Its version is fixed when the edits begin. What they type during a save
 * stays, also when they have left meanwhile; a newer version waits for their choice.
 */
export function useRecordEditor<Document extends Versioned, Record extends Saved<Document>>(
  opened: Opened<Document, Record>,
) {
  const { drafts, draftId, start, carry = edits => edits } = opened
  const draft = useOwnDraft(drafts, draftId)
  const keyOf = useOwnKey(drafts.name)
  const [requestId, setRequestId] = useState(() => crypto.randomUUID())
  // Without a name of its own, a text is known to this view alone.
  const [view] = useState(() => crypto.randomUUID())
  const placeOf = (id: string) => `${drafts.name} ${id}`
  const place = draftId === null ? view : placeOf(draftId)
  const [error, setError] = useFailure(place)
  // The read that follows a save may take a moment.
  const [answered, setAnswered] = useState<Record | null>(null)
  const read = opened.record ?? null
  const record = answered && isAhead(answered, read) ? answered : read

  const latest = record?.document ?? start
  const isBehind = ({ from }: Edits<Document>) => record !== null && !draft.isBusy && isNewer(latest, from)
  // Saved by a request whose answer nobody waited for, or nothing that would be missed.
  const isTaken =
    draft.value !== null &&
    isBehind(draft.value) &&
    isEmpty(differing(carry(draft.value.edits, draft.value.from, latest), latest))
  const onTaken = useEffectEvent(() => {
    draft.clear()
    setError(null)
  })
  useEffect(() => {
    if (isTaken) onTaken()
  }, [isTaken])
  const written = isTaken ? null : draft.value
  const fresh: Edits<Document> = { from: latest, edits: {}, requestId }
  const held = () => draft.value ?? fresh
  const { from, edits } = written ?? fresh
  const document: Document = { ...from, ...edits }

  const newer =
    written && isBehind(written)
      ? { theirs: latest, mine: { ...latest, ...carry(edits, from, latest) } as Document }
      : null

  const keep = (next: Edits<Document>) => draft.write(isEmpty(next.edits) ? null : next)
  function goOnFrom(newer: Document) {
    const { value } = draft
    if (!value) return
    const edits = carry(differing(value.edits, value.from), value.from, newer)
    keep({ ...value, from: newer, edits: differing(edits, newer) })
  }
  function discard() {
    draft.clear()
    setError(null)
  }

  return {
    /** The newest version that is known. */
    record,
    document,
    isDirty: written !== null,
    /** False while only this window remembers the edits. */
    isKept: draft.isKept,
    saving: draft.isBusy,
    error,
    setError,
    /** At a record that this one became meanwhile. */
    setErrorAt: (id: string, failure: string) => setFailure(placeOf(id), failure),
    /** What was saved elsewhere while there are edits here, and what keeping them would make of it. */
    newer,
    change(fields: Partial<Document>) {
      setError(null)
      const now = held()
      const edits: Partial<Document> = { ...now.edits, ...fields }
      // On their way to the server, what was sent is what the next edit starts from.
      keep({ ...now, edits: draft.isBusy ? edits : differing(edits, now.from) })
    },
    keepMine() {
      goOnFrom(latest)
      setError(null)
    },
    takeLatest: discard,
    discard,
    /** Another action on the same record, which answers with it: edits made before and meanwhile go on from there. */
    async act(work: () => Promise<Record>, fallback: string): Promise<Record | null> {
      setError(null)
      // What someone else changed before still waits for the founder's choice.
      const isCurrent = newer === null
      try {
        const next = await draft.during(work())
        setAnswered(next)
        if (isCurrent) goOnFrom(next.document)
        return next
      } catch (cause) {
        setError(failureMessage(cause, fallback))
        return null
      }
    },
    /** The saved record; null when it was refused, and then `error` says why. `also` goes with it, but is no edit. */
    async save(also?: Partial<Document>): Promise<Record | null> {
      if (draft.isBusy) return null
      const sent = held()
      const hadEdits = draft.value !== null
      setError(null)
      try {
        const saved = await draft.during(
          opened.save({ ...sent.from, ...sent.edits, ...also } as Document, sent.requestId),
        )
        setAnswered(saved)
        // The next new record that begins here is another one.
        setRequestId(crypto.randomUUID())
        const isNew = read === null && draftId !== null
        settle(draft, isNew ? openDraft(drafts, keyOf(saved.id)) : draft, sent, saved.document)
        return saved
      } catch (cause) {
        // Only the answer got lost when the edits were found in the record by now.
        if (!hadEdits || draft.value !== null) setError(failureMessage(cause, opened.fallback))
        return null
      }
    },
  }
}
const isNewer = (one: Versioned, other: Versioned) =>
  typeof one.revision === 'number' ? one.revision > Number(other.revision) : one.revision !== other.revision

/** Of two texts nobody knows which is later: there the read has to bring what was saved. */
const isAhead = (answered: Saved<Versioned>, read: Saved<Versioned> | null) =>
  read === null ||
  (answered.id === read.id &&
    typeof answered.document.revision === 'number' &&
    isNewer(answered.document, read.document))

/** What was typed since it was sent goes on from the saved version; a new record's under the name that it got. */
function settle<Document extends Versioned>(
  draft: Draft<Edits<Document>>,
  home: Draft<Edits<Document>>,
  sent: Edits<Document>,
  saved: Document,
) {
  draft.reread()
  const edits = draft.value && differing(draft.value.edits, { ...sent.from, ...sent.edits })
  if (draft !== home) draft.clear()
  if (edits && !isEmpty(edits)) home.write({ from: saved, edits, requestId: crypto.randomUUID() })
  else if (draft === home) draft.clear()
}
