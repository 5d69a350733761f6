// Sends a lead's message and brings the lead in line: the message joins its history, or stays a draft.
import { randomUUID } from 'node:crypto'
import {
  leadMessageAction,
  type SalesActivity,
  type SalesLead,
  saysSame,
  socialPlatformName,
} from '@quorvane/operating-contracts'
import type { z } from 'zod'
import { todayOf } from '../account/clock.ts'
import { type Dispatched, executor, type Settlement } from '../decisions/executor.ts'
import { requireSettled } from '../decisions/under-way.ts'
import { likeSent } from '../inbox/answers.ts'
import { mailboxAccess, openMailbox } from '../integrations/gmail-connection.ts'
import { sendMessage } from '../integrations/zernio/answers.ts'
import type { Sent, ZernioAccess } from '../integrations/zernio/ask-zernio.ts'
import { readMessages } from '../integrations/zernio/inbox.ts'
import { type Begun, findConversation, startConversation } from '../integrations/zernio/lead-messages.ts'
import { Refusal } from '../refusal.ts'
import { requirePublishing } from '../social/publishing.ts'
import type { Store } from '../store/store.ts'
import { dueAfterMessage } from './due-day.ts'
import { type DirectMessage, keepBegun } from './lead-talks.ts'
import { findLead, writeSalesRecord } from './sales-record.ts'

export type Letter = z.output<typeof leadMessageAction.payload>['letter']

export const placeOf = (leadId: string) => `/sales/${encodeURIComponent(leadId)}`

export const leadMessenger = executor(leadMessageAction, {
  place: ({ leadId }) => placeOf(leadId),
  check({ services, action }, { leadId, letter }) {
    if ('platform' in letter) requirePublishing(services, action.workspace_id)
    else mailboxAccess(services, action.workspace_id)
    requireSettled(
      services.store,
      action.workspace_id,
      leadMessageAction,
      other => other.leadId === leadId,
      placeOf(leadId),
    )
  },

  async outside(dispatched, { leadId, letter }) {
    if ('platform' in letter) return sendDirectly(dispatched, leadId, letter)
    const { services, action, tryWrite } = dispatched
    const mailbox = await openMailbox(services, action.workspace_id)
    try {
      await tryWrite(() => mailbox.send(letter))
      return { state: 'succeeded', summary: 'The message was sent.' }
    } catch (cause) {
      if (cause instanceof Refusal) throw cause
      return {
        state: 'unconfirmed',
        summary: 'Gmail did not confirm the message. Look into its sent mail, then say here what you found.',
      }
    }
  },

  settled({ services: { store }, action, touch }, { leadId, draftId, letter }, state) {
    const { row, lead } = findLead(store, action.workspace_id, leadId)
    const draft = lead.activities.find(({ id }) => id === draftId)
    const change = (next: SalesLead) => writeSalesRecord(store, touch, row, next)
    if (state === 'succeeded') {
      const at = String(draft?.sendingSince ?? store.now().toISOString())
      change(
        afterSending(store, action.workspace_id, lead, {
          id: draftId,
          kind: 'sent',
          text: letter.text,
          at,
          ...('platform' in letter
            ? { platform: letter.platform }
            : { subject: letter.subject, messageId: letter.messageId }),
        }),
      )
    } else if (state === 'failed') change(marked(lead, draftId, NOT_SENT))
    else {
      const execution = store.get<{ id: string }>('SELECT id FROM executions WHERE action_id = ?', action.id)!
      change(marked(lead, draftId, { unconfirmedExecutionId: execution.id }))
    }
  },
})

async function sendDirectly(
  { services, action, tryWrite }: Dispatched,
  leadId: string,
  message: DirectMessage,
): Promise<Settlement> {
  const { platform, accountId, conversationId, to, text } = message
  const at = services.store.now().toISOString()
  const { access, accounts } = requirePublishing(services, action.workspace_id)
  const sent = await tryWrite<Sent<Begun>>(() =>
    conversationId
      ? sendMessage(access, { conversationId, accountId, text, requestKey: action.id })
      : startConversation(access, { accountId, handle: to, text }),
  )
  const account = accounts.find(({ id }) => id === accountId)
  if (sent.state === 'done' && !conversationId && account)
    keepBegun(services.store, { workspaceId: action.workspace_id, leadId, account }, message, sent)
  if (sent.state === 'refused') return { state: 'failed', summary: sent.reason }
  if (sent.state === 'done' || (await isThere(access, message, at).catch(() => false)))
    return { state: 'succeeded', summary: 'The message was sent.' }
  const name = socialPlatformName(platform)
  return {
    state: 'unconfirmed',
    summary: `${name} did not confirm the message. Look into your messages there, then say here what you found.`,
  }
}

/** The network may show what it didn't confirm. */
async function isThere(
  access: ZernioAccess,
  { accountId, conversationId, to, text }: DirectMessage,
  at: string,
) {
  const id = conversationId ?? (await findConversation(access, { accountId, handle: to }))
  const messages = id ? await readMessages(access, { conversationId: id, accountId }) : []
  const isAlike = likeSent({ text, at })
  return messages.some(one => one.direction === 'out' && isAlike(one.text, one.createdAt))
}

interface Sending {
  /** Since when the draft may have gone out. */
  sendingSince?: string | null
  /** The network, where it isn't a letter. */
  sendingOn?: string | null
  /** With which a letter goes out. */
  subject?: string
  /** Waits for the founder to say whether it did. */
  unconfirmedExecutionId?: string | null
}
const NOT_SENT: Sending = { sendingSince: null, sendingOn: null, unconfirmedExecutionId: null }

export const marked = (lead: SalesLead, activityId: string, mark: Sending): SalesLead => ({
  ...lead,
  activities: lead.activities.map(one => (one.id === activityId ? { ...one, ...mark } : one)),
})

/** The message joins the history, and the lead waits for as long as the follow-up says. */
function afterSending(store: Store, workspaceId: string, lead: SalesLead, sent: SalesActivity): SalesLead {
  const draft = lead.activities.find(({ id }) => id === sent.id)
  const activities = [
    ...lead.activities.filter(one => one !== draft),
    sent,
    // What the founder changed since it went out is their next message.
    ...(draft && !saysSame(draft, sent)
      ? [{ id: randomUUID(), kind: 'draft' as const, subject: draft.subject, text: draft.text, at: sent.at }]
      : []),
  ]
  const isFirst = lead.stageId === 'found' || lead.stageId === 'qualified'
  return {
    ...lead,
    ...(isFirst && { stageId: 'contacted', stageSince: sent.at }),
    ...dueAfterMessage(store, workspaceId, lead, { activities, day: todayOf(store, workspaceId) }),
    activities,
  }
}
