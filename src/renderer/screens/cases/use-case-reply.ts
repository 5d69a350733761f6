import { useEffect, useRef, useState } from 'react'
import type { ReplySeed } from '../../data/case-reply-draft.ts'
import type { CxCaseAction } from '../../data/cases.model.ts'
import { useDraft } from '../../data/drafts/draft.ts'
import { useFailure } from '../../data/drafts/late-failure.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useLeaveGuard } from '../../lib/leave-guard.ts'
import type { CaseActions } from './case-actions.data.ts'
import { markSaved, markSending, replyDrafts, settleSending, writeReply } from './reply-draft.ts'

export interface ReplyActionState {
  actionId: string
  draftId: string | null
  kind: string
  status: string
  lastError: string | null
}

export interface CaseReplyProps {
  /** Where the founder's own text is kept; null while nobody knows whose it is. */
  draftKey: string | null
  /** What the case offers while the founder has written nothing. */
  draft: ReplySeed | null
  revision: number
  actionStates: readonly ReplyActionState[]
  maxLength: number
  /** Who gets it. */
  customer?: string
  /** Why nothing can be sent; none while it can. */
  disabledReason: string | null
  /** The thread of the inbox in which it is answered instead. */
  threadId?: string | null
  /** Another action of the case is on its way. */
  pending: boolean
  /** This window sent it a moment ago and is still being answered: nothing to be uneasy about. */
  atWork?: boolean
  /** One of which nobody knows whether it happened. */
  unconfirmed: CxCaseAction | null
  save: CaseActions['save']
  send: CaseActions['send']
}

const DELIVERED = 'Reply delivery confirmed by source.'
const ENDED: Record<string, string> = {
  Executed: DELIVERED,
  Superseded: 'The case changed before delivery. Review the latest case state before trying again.',
  Rejected: 'This reply was rejected. Review it before trying again.',
  Revising: 'You asked for changes, so this reply was not sent. Review it before trying again.',
  Failed: 'The source could not deliver this reply.',
}

export function useCaseReply(props: CaseReplyProps) {
  const { actionStates, disabledReason, maxLength } = props
  const kept = useDraft(replyDrafts, props.draftKey)
  const [busy, setBusy] = useState<'save' | 'send' | null>(null)
  const [notice, setNotice] = useFailure<{ text: string; error: boolean }>(`reply ${props.draftKey}`)
  const isSubmitting = useRef(false)
  // What this window knows ahead of the case's next read.
  const [saved, setSaved] = useState<{ seed: ReplySeed; revision: number; over: string | undefined } | null>(
    null,
  )
  const [delivered, setDelivered] = useState<readonly (string | undefined)[]>([])

  const offered = saved && saved.over === props.draft?.id ? saved.seed : props.draft
  const isSent = (id: string) =>
    delivered.includes(id) ||
    actionStates.some(
      ({ kind, status, draftId }) => kind === 'send_reply' && status === 'Executed' && draftId === id,
    )
  const seed = offered && !isSent(offered.id) ? offered : null
  const written = kept.value
  // Whoever emptied the field did without the answer that stood there, and not without a later one.
  const isOpen = written && seed && !written.text && !written.pending && written.seedId !== seed.id
  const own = isOpen ? null : written
  const text = own?.text ?? seed?.content ?? ''
  const revision = own?.revision ?? Math.max(props.revision, saved?.revision ?? 0)
  const seedId = own ? own.seedId : (seed?.id ?? null)
  const uncertain = own?.pending ?? null
  const changed = props.revision > revision
  const locked = busy !== null || props.pending || uncertain !== null
  const invalid = !text.trim() || text.length > maxLength
  useLeaveGuard(own !== null)

  const ended =
    uncertain &&
    !busy &&
    actionStates.find(
      ({ actionId, draftId, status }) =>
        actionId === uncertain.actionId && draftId === uncertain.draftId && Object.hasOwn(ENDED, status),
    )
  useEffect(() => {
    if (!ended) return
    const isDelivered = ended.status === 'Executed'
    settleSending(kept, ended.actionId, isDelivered)
    const why = isDelivered ? DELIVERED : ended.lastError || ENDED[ended.status]!
    setNotice({ text: why, error: !isDelivered })
  }, [ended, kept, setNotice])

  async function submit(mode: 'save' | 'send') {
    if (isSubmitting.current || locked || invalid || changed || (mode === 'send' && disabledReason)) return
    isSubmitting.current = true
    setBusy(mode)
    setNotice(null)
    const words = { text, revision, seedId }
    kept.write(words)
    const sent = kept.capture()
    try {
      if (mode === 'save') {
        const { draftEventId: id, workflowRevision } = await props.save(text, revision)
        const seed: ReplySeed = { id, content: text, origin: 'human' }
        setSaved({ seed, revision: workflowRevision, over: props.draft?.id })
        sent.clearIfUnchanged()
        setNotice({ text: 'Draft saved', error: false })
      } else {
        const result = await props.send(
          text,
          revision,
          action => markSending(kept, words, action),
          saved => markSaved(kept, words, saved),
        )
        const { state, message, error, actionId, draftId } = result
        if (state !== 'pending') settleSending(kept, actionId, state === 'succeeded')
        if (state === 'succeeded') setDelivered([...delivered, seedId ?? undefined, draftId])
        setNotice({ text: message, error: state === 'failed' || Boolean(error) })
      }
    } catch (cause) {
      const why = failureMessage(cause, 'Could not complete this action. Your draft is still here.')
      setNotice({ text: why, error: true })
    } finally {
      isSubmitting.current = false
      setBusy(null)
    }
  }

  return {
    text,
    dirty: own !== null,
    origin: own ? 'human' : (seed?.origin ?? 'human'),
    notice,
    uncertain,
    busy,
    changed,
    locked,
    invalid,
    submit,
    write(next: string) {
      setNotice(null)
      writeReply(kept, { text: next, revision, seedId })
    },
    /** The founder has read what is new in the case. */
    accept: () => own && writeReply(kept, { text, seedId, revision: props.revision }),
  }
}
