// Which conversations on the networks are a lead's: those that the founder attached, and those in which they were written
// to from here.
import { isSameHandle, leadMessageAction, type SocialAccount } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import { likeSent } from '../inbox/answers.ts'
import { keepThread, threadAt } from '../inbox/read-networks.ts'
import { changeThread, listedOf, type ThreadRow, wordsOf } from '../inbox/thread.ts'
import { type Begun, findConversation } from '../integrations/zernio/lead-messages.ts'
import type { Means } from '../means.ts'
import { requirePublishing } from '../social/publishing.ts'
import type { Store, Touch } from '../store/store.ts'

export type DirectMessage = Extract<
  z.output<typeof leadMessageAction.payload>['letter'],
  { platform: string }
>

export const talksWith = (store: Store, leadIds: readonly string[]) =>
  store.all<ThreadRow>(
    `SELECT * FROM inbox_threads WHERE kind = 'conversation' AND lead_id IN (SELECT value FROM json_each(?))`,
    JSON.stringify(leadIds),
  )

/** The one in which somebody of this handle was written to from here. */
export const talkBegunWith = (talks: readonly ThreadRow[], handle: string) =>
  talks.find(row => isSameHandle(listedOf(row).handle ?? '', handle))

/** Keeps the conversation that a message began, by the ids that the service names for it. */
export function keepBegun(
  store: Store,
  { workspaceId, leadId, account }: { workspaceId: string; leadId: string; account: SocialAccount },
  { to, text }: DirectMessage,
  { conversationId, participantId, messageId }: Begun,
) {
  if (!conversationId) return
  const at = store.now().toISOString()
  const place = { kind: 'conversation' as const, accountId: account.id, externalId: conversationId }
  store.write(touch => {
    const known = threadAt(store, workspaceId, place)
    const { platform, label: accountLabel } = account
    const listed = known
      ? { ...listedOf(known), handle: to }
      : { platform, accountLabel, who: to, text, at, handle: to, participantId, isUnlisted: true as const }
    const message = {
      id: messageId ?? conversationId,
      direction: 'out' as const,
      senderName: '',
      createdAt: at,
      text,
    }
    const words = known ? undefined : { kind: 'conversation' as const, messages: [message] }
    keepThread(store, touch, workspaceId, { ...place, listed, words })
    attach(store, touch, threadAt(store, workspaceId, place)!, leadId)
  })
}

/** It is the lead's, unless it is another's. */
function attach(store: Store, touch: Touch, row: ThreadRow, leadId: string) {
  if (!row.lead_id) changeThread(store, touch, row, { lead_id: leadId })
}

export type SentMessage = DirectMessage & { leadId: string; sentAt: string }

/**
 * What went out to all leads, or may have, the newest first: its conversation counts where one had another handle before.
 */
export const sentToLeads = (store: Store, workspaceId: string): SentMessage[] =>
  store
    .all<{ leadId: string; letter: string; sentAt: string }>(
      `SELECT payload ->> '$.leadId' AS leadId, payload -> '$.letter' AS letter, created_at AS sentAt FROM actions
       WHERE workspace_id = ? AND type = ? AND status IN ('Approved', 'Executed') AND payload ->> '$.letter.platform' IS NOT NULL
       ORDER BY rowid DESC`,
      workspaceId,
      leadMessageAction.type,
    )
    .map(({ letter, ...row }) => ({ ...row, ...(JSON.parse(letter) as DirectMessage) }))

/** Finds the conversation of a message where the answer that named it got lost, or was not kept. */
export async function findTalk(
  services: Means,
  workspaceId: string,
  message: SentMessage,
  all: readonly SentMessage[],
) {
  const { store } = services
  const { leadId, accountId, conversationId, to, sentAt } = message
  const at = (externalId: string) =>
    threadAt(store, workspaceId, { kind: 'conversation', accountId, externalId })
  const isKnown = talksWith(store, [leadId]).some(
    row =>
      row.account_id === accountId &&
      (row.created_at >= sentAt || isSameHandle(listedOf(row).handle ?? '', to)),
  )
  if (isKnown && !conversationId) return
  const { access } = requirePublishing(services, workspaceId)
  const named = conversationId ?? (await findConversation(access, { accountId, handle: to }))
  const row = named ? at(named) : holding(store, workspaceId, message, all)
  if (row) store.write(touch => attach(store, touch, row, leadId))
}

/** The one conversation in which these words stand, if no other lead was sent the same. */
function holding(store: Store, workspaceId: string, message: SentMessage, all: readonly SentMessage[]) {
  const { accountId, text, sentAt, leadId } = message
  const isShared = all.some(one => one.leadId !== leadId && one.accountId === accountId && one.text === text)
  if (isShared) return
  const isAlike = likeSent({ text, at: sentAt })
  const found = store
    .all<ThreadRow>(
      `SELECT * FROM inbox_threads WHERE workspace_id = ? AND account_id = ? AND kind = 'conversation' AND lead_id IS NULL`,
      workspaceId,
      accountId,
    )
    .filter(row => {
      const words = wordsOf(row)
      return (
        words.kind === 'conversation' &&
        words.messages.some(one => one.direction === 'out' && isAlike(one.text, one.createdAt))
      )
    })
  return found.length === 1 ? found[0] : undefined
}
