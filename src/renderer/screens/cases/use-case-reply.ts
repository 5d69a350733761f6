import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { failureMessage } from '../../lib/errors.ts'
import type { CaseActions } from './case-actions.data.ts'
import type { ReplyDraftCache } from './reply-draft-cache.ts'
import { type CaseAround, emptied, followCase, openEditor, type ReplyEditor } from './reply-editor.ts'

export interface CaseReplyProps extends Omit<CaseAround, 'busy'>, Pick<ReplyDraftCache, 'cacheDraft'> {
  maxLength: number
  /** Why nothing can be sent; none while it can. */
  disabledReason: string | null
  /** Another action of the case is on its way. */
  pending: boolean
  save: CaseActions['save']
  send: CaseActions['send']
}

export function useCaseReply({
  cacheDraft,
  disabledReason,
  pending,
  maxLength,
  save,
  send,
  ...around
}: CaseReplyProps) {
  const [busy, setBusy] = useState<'save' | 'send' | null>(null)
  const [editor, setEditor] = useState(() => openEditor({ ...around, busy: false }))
  const isSubmitting = useRef(false)
  const change = (changes: Partial<ReplyEditor>) => setEditor(now => ({ ...now, ...changes }))

  const followed = followCase(editor, { ...around, busy: busy !== null })
  useLayoutEffect(() => {
    if (followed.editor === editor) return
    if (followed.cache !== undefined) cacheDraft(followed.cache)
    setEditor(followed.editor)
  })

  const { text, seedId, revision, dirty } = editor
  useEffect(() => {
    if (!dirty) return
    const ask = (event: BeforeUnloadEvent) => event.preventDefault()
    window.addEventListener('beforeunload', ask)
    return () => window.removeEventListener('beforeunload', ask)
  }, [dirty])

  const changed = around.revision > revision
  const locked = busy !== null || pending || editor.uncertain !== null
  const invalid = !text.trim() || text.length > maxLength

  async function submit(mode: 'save' | 'send') {
    if (isSubmitting.current || locked || invalid || changed || (mode === 'send' && disabledReason)) return
    isSubmitting.current = true
    setBusy(mode)
    change({ notice: null })
    const kept = { text, revision, seedId }
    const generation = cacheDraft(kept)
    try {
      if (mode === 'save') {
        const saved = await save(text, revision)
        change({
          seedId: saved.draftEventId,
          revision: saved.workflowRevision,
          origin: 'human',
          dirty: false,
          notice: { text: 'Draft saved', error: false },
        })
        cacheDraft(null, generation)
      } else {
        const { state, message, error, actionId, draftId } = await send(text, revision)
        const notice = { text: message, error: state === 'failed' || Boolean(error) }
        if (state === 'succeeded') {
          change({ ...emptied, notice, consumed: around.draft?.id ?? draftId })
          cacheDraft(null, generation)
        } else if (state === 'pending') {
          change({ notice, uncertain: { actionId, draftId, text } })
          cacheDraft({ ...kept, pending: { actionId, draftId } }, generation)
        } else change({ notice })
      }
    } catch (cause) {
      const why = failureMessage(cause, 'Could not complete this action. Your draft is still here.')
      change({ notice: { text: why, error: true } })
    } finally {
      isSubmitting.current = false
      setBusy(null)
    }
  }

  return {
    editor,
    busy,
    changed,
    locked,
    invalid,
    submit,
    write(next: string) {
      change({ text: next, dirty: true, origin: 'human', notice: null })
      cacheDraft({ text: next, revision, seedId })
    },
    /** The founder has read what is new in the case. */
    accept() {
      change({ revision: around.revision })
      if (dirty) cacheDraft({ text, revision: around.revision, seedId })
    },
  }
}
