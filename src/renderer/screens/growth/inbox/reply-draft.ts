// The field of a reply. It follows the saved draft until the founder writes; then their words stay, whatever arrives.
import type { InboxThreadView } from '@quorvane/api-server'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import type { InboxActions } from '../../../data/inbox.data.ts'

interface Written {
  text: string
  target: string | null
  /** The saved draft that they began from. */
  base: string
  /** The saved draft’s revision at the press on “Send”: once it has moved on, the server has these words. */
  sentFrom?: number
}
const replies = ownDrafts<Written>('qv:inbox-reply')
const NOTHING = { text: '', target: null }

export function useReply({ thread }: InboxThreadView, actions: InboxActions) {
  const own = useOwnDraft(replies, thread.id)
  const saved = thread.draft ?? NOTHING
  // After a reload nobody hears that they went out.
  const isTaken = (own.value?.sentFrom ?? thread.draftRevision) < thread.draftRevision
  // What is going out is the saved draft.
  const written = thread.sending || isTaken ? null : own.value
  const { text, target } = written ?? saved
  const isNewer = !!written && !!saved.text && ![written.base, written.text].includes(saved.text)

  function write(words: Partial<Pick<Written, 'text' | 'target'>>) {
    const next = { text, target, ...words }
    if (next.text === saved.text && next.target === saved.target) own.clear()
    else own.write({ ...next, base: written?.base ?? saved.text })
  }
  return {
    text,
    target,
    write: (text: string) => write({ text }),
    /** Answers a comment, or the post itself. */
    answer: (target: string | null) => write({ target }),
    /** A draft that arrived while the founder wrote; its words come with whom they answer. */
    takeNewer: isNewer ? () => own.clear() : null,
    async save() {
      if (!written || isNewer) return
      const kept = own.capture()
      if (await actions.saveDraft({ text, target, expectedRevision: thread.draftRevision }))
        kept.clearIfUnchanged()
    },
    async send() {
      const expectedRevision = thread.draftRevision
      const before = own.value
      if (written) own.write({ ...written, sentFrom: expectedRevision })
      const sent = own.capture()
      const isSent = await actions.send({ text: text.trim(), target, expectedRevision })
      sent.clearIfUnchanged(isSent ? null : before)
    },
  }
}
export type ReplyDraft = ReturnType<typeof useReply>
