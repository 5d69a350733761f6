// How an answer that is being written follows its case: never replaced while the founder writes, never sent twice.
import type { ReplySeed } from '../../data/case-reply-draft.ts'
import type { PendingReply, ReplyDraft } from './reply-draft-cache.ts'

export interface UncertainReply extends PendingReply {
  /** What was sent. */
  text: string
}

export interface ReplyEditor {
  text: string
  seedId: string | null
  origin: 'agent' | 'human'
  /** The founder changed the text since it was offered or saved. */
  dirty: boolean
  /** The revision of the case that the text is written for. */
  revision: number
  notice: { text: string; error: boolean } | null
  /** A sending whose outcome nobody knows yet. */
  uncertain: UncertainReply | null
  /** The last draft that was delivered; it is never offered again. */
  consumed: string | null
}

export interface ReplyActionState {
  actionId: string
  draftId: string | null
  kind: string
  status: string
  lastError: string | null
}

export interface CaseAround {
  draft: ReplySeed | null
  revision: number
  actionStates: readonly ReplyActionState[]
  cachedDraft: ReplyDraft | null
  busy: boolean
}

export const openEditor = ({ draft, revision, cachedDraft }: CaseAround): ReplyEditor => ({
  text: cachedDraft?.text ?? draft?.content ?? '',
  seedId: cachedDraft ? cachedDraft.seedId : (draft?.id ?? null),
  origin: draft?.origin ?? 'human',
  dirty: cachedDraft !== null,
  revision: cachedDraft?.revision ?? revision,
  notice: null,
  uncertain: cachedDraft?.pending ? { ...cachedDraft.pending, text: cachedDraft.text } : null,
  consumed: null,
})

export const emptied = { text: '', dirty: false, origin: 'human' } as const

const ENDED: Record<string, string> = {
  Executed: '',
  Superseded: 'The case changed before delivery. Review the latest case state before trying again.',
  Rejected: 'This reply was rejected. Review it before trying again.',
  Revising: 'You asked for changes, so this reply was not sent. Review it before trying again.',
  Failed: 'The source could not deliver this reply.',
}

export interface Followed {
  editor: ReplyEditor
  /** What the cache is to hold from now on; absent when it stays. */
  cache?: ReplyDraft | null
}

/** One step after the case; the same editor when there is nothing to follow. */
export function followCase(editor: ReplyEditor, around: CaseAround): Followed {
  return (
    joinPending(editor, around) ??
    settleUncertain(editor, around) ??
    noticeDelivery(editor, around) ??
    takeSeed(editor, around) ?? { editor }
  )
}

function joinPending(editor: ReplyEditor, { cachedDraft }: CaseAround): Followed | undefined {
  const pending = cachedDraft?.pending
  const { uncertain } = editor
  if (!pending) return
  const isKnown =
    uncertain?.actionId === pending.actionId &&
    uncertain.draftId === pending.draftId &&
    uncertain.preserveDraft === pending.preserveDraft
  if (!isKnown) return { editor: { ...editor, uncertain: { ...pending, text: cachedDraft.text } } }
}

function settleUncertain(editor: ReplyEditor, { actionStates }: CaseAround): Followed | undefined {
  const { uncertain, text, revision, seedId } = editor
  const ended =
    uncertain &&
    actionStates.find(
      ({ actionId, draftId, status }) =>
        actionId === uncertain.actionId && draftId === uncertain.draftId && Object.hasOwn(ENDED, status),
    )
  if (!ended) return
  if (ended.status !== 'Executed')
    return {
      editor: {
        ...editor,
        uncertain: null,
        notice: { text: ended.lastError || ENDED[ended.status]!, error: true },
      },
      cache: { text: uncertain.text, revision, seedId },
    }
  const isSent = !uncertain.preserveDraft && text === uncertain.text
  return {
    editor: {
      ...editor,
      ...(isSent && emptied),
      uncertain: null,
      consumed: ended.draftId,
      notice: { text: 'Reply delivery confirmed by source.', error: false },
    },
    cache: isSent ? null : { text, revision, seedId },
  }
}

/** Another window sent what stands here untouched. */
function noticeDelivery(editor: ReplyEditor, { actionStates }: CaseAround): Followed | undefined {
  const { uncertain, dirty, seedId, consumed } = editor
  if (uncertain || dirty || !seedId || seedId === consumed) return
  const isDelivered = actionStates.some(
    ({ status, kind, draftId }) => status === 'Executed' && kind === 'send_reply' && draftId === seedId,
  )
  if (isDelivered) return { editor: { ...editor, ...emptied, consumed: seedId }, cache: null }
}

function takeSeed(editor: ReplyEditor, { draft, revision, busy }: CaseAround): Followed | undefined {
  if (busy || editor.uncertain || editor.dirty) return
  const next = Math.max(editor.revision, revision)
  if (draft && draft.id !== editor.seedId && draft.id !== editor.consumed)
    return {
      editor: {
        ...editor,
        text: draft.content,
        seedId: draft.id,
        origin: draft.origin,
        revision: next,
      },
    }
  if (next !== editor.revision) return { editor: { ...editor, revision: next } }
}
