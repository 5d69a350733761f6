// The founder's unsent answer to a customer, with the mark of a sending whose outcome nobody knows yet.
import { z } from 'zod'
import type { Draft, DraftKind } from '../../data/drafts/draft.ts'
import { authClient } from '../../lib/auth-client.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

const replyDraft = z.object({
  text: z.string(),
  /** The revision of the case that the text was written for. */
  revision: z.number().int().nonnegative(),
  seedId: z.string().nullable(),
  pending: z
    .object({
      actionId: z.string().min(1),
      draftId: z.string().nullable(),
      /** Something else was written meanwhile: it survives the delivery. */
      preserveDraft: z.boolean().optional(),
    })
    .optional(),
})
export type ReplyDraft = z.infer<typeof replyDraft>
export type PendingReply = NonNullable<ReplyDraft['pending']>

const stored = z.object({ version: z.literal(1), draft: replyDraft })

/** Each write is another generation: the same words written once more are new. */
export const replyDrafts: DraftKind<ReplyDraft> = {
  area: 'local',
  write: draft => JSON.stringify({ version: 1, generation: crypto.randomUUID(), draft }),
  read(text) {
    try {
      return stored.parse(JSON.parse(text)).draft
    } catch {
      return null
    }
  },
}

export function useReplyDraftKey(caseId: string): string | null {
  const userId = authClient.useSession().data?.user.id
  const workspaceId = useWorkspace()?.workspaceId
  return userId && workspaceId
    ? `qv-cx-reply-draft:v1:${JSON.stringify([userId, workspaceId, caseId])}`
    : null
}

/** What another window has marked as on its way stays marked, and spares what is written now. */
export function writeReply(draft: Draft<ReplyDraft>, words: Omit<ReplyDraft, 'pending'>) {
  draft.reread()
  const pending = draft.value?.pending
  draft.write({ ...words, ...(pending && { pending: { ...pending, preserveDraft: true } }) })
}

/** The sending itself saved the words in the case: that it changed by this is no news to who wrote them. */
export function markSaved(draft: Draft<ReplyDraft>, sent: Omit<ReplyDraft, 'pending'>, revision: number) {
  draft.reread()
  if (draft.value?.revision === sent.revision) draft.write({ ...draft.value, revision })
}

/** Must stand there before the request that may deliver it: a reload would offer the same words once more. */
export function markSending(
  draft: Draft<ReplyDraft>,
  sent: Omit<ReplyDraft, 'pending'>,
  action: Pick<PendingReply, 'actionId' | 'draftId'>,
) {
  draft.reread()
  const now = draft.value ?? { ...sent, text: '' }
  draft.write({ ...now, pending: { ...action, ...(now.text !== sent.text && { preserveDraft: true }) } })
}

/** Ends the doubt about one sending, whichever window hears of it first. */
export function settleSending(draft: Draft<ReplyDraft>, actionId: string, isDelivered: boolean) {
  draft.reread()
  const { pending, ...words } = draft.value ?? {}
  if (pending?.actionId !== actionId) return
  if (isDelivered && !pending.preserveDraft) draft.clear()
  else draft.write(words as ReplyDraft)
}
