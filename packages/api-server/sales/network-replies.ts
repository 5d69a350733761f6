// Leads answer on their networks too: in the conversations that were attached to them, or in which they were written to.
import { leadMessageAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { type Answer, answersSince } from '../inbox/answers.ts'
import { refreshThread } from '../inbox/get-thread.ts'
import { readInbox, sentenceOf, threadAt } from '../inbox/read-networks.ts'
import { changeThread, findThread, isBehind, listedOf, type ThreadRow, wordsOf } from '../inbox/thread.ts'
import { findConversation } from '../integrations/zernio/lead-messages.ts'
import { publishingOf, requirePublishing } from '../social/publishing.ts'
import type { DirectMessage } from './lead-messenger.ts'

/** As it joins a lead's history. */
export interface Said {
  kind: 'reply' | 'sent'
  messageId: string
  text: string
  at: string
  platform?: string
  subject?: string
}

/**
 * What each lead said there, and what the founder answered in the inbox, the oldest first. What a network can't tell now
 * is found the next time.
 */
export async function readTalks(
  services: Services,
  workspaceId: string,
  leadIds: readonly string[],
): Promise<Said[][]> {
  const { store } = services
  const talksWith = (leadId: string) =>
    store.all<ThreadRow>(
      `SELECT * FROM inbox_threads WHERE workspace_id = ? AND kind = 'conversation' AND lead_id = ?`,
      workspaceId,
      leadId,
    )
  const sent = leadIds.flatMap(leadId => sentTo(services, workspaceId, leadId))
  if (!publishingOf(store, workspaceId) || !(sent.length || leadIds.some(id => talksWith(id).length)))
    return leadIds.map(() => [])
  // Its lists tell in which conversations something was said since they were last read.
  await readInbox(services, workspaceId).catch(sentenceOf)
  for (const message of sent) await attachTalk(services, workspaceId, message).catch(sentenceOf)
  const answers = answersSince(store, workspaceId)
  const said: Said[][] = []
  for (const leadId of leadIds) {
    const talks = talksWith(leadId)
    for (const row of talks) if (isBehind(listedOf(row), wordsOf(row))) await refreshThread(services, row)
    said.push(talks.flatMap(({ id }) => saidIn(findThread(store, workspaceId, id), answers.get(id) ?? [])))
  }
  return said
}

function saidIn(row: ThreadRow, answers: readonly Answer[]): Said[] {
  const { platform } = listedOf(row)
  const words = wordsOf(row)
  const theirs = words.kind === 'conversation' ? words.messages.filter(one => one.direction === 'in') : []
  const ours = answers.filter(({ state }) => state === 'succeeded')
  return [
    ...theirs.map(one => ({ kind: 'reply' as const, messageId: one.id, text: one.text, at: one.createdAt })),
    ...ours.map(one => ({ kind: 'sent' as const, messageId: one.actionId, text: one.text, at: one.at })),
  ]
    .map(one => ({ ...one, platform }))
    .sort((one, other) => Date.parse(one.at) - Date.parse(other.at))
}

type Sent = DirectMessage & { leadId: string }

const sentTo = ({ store }: Services, workspaceId: string, leadId: string): Sent[] =>
  store
    .all<{ letter: string }>(
      `SELECT payload -> '$.letter' AS letter FROM actions WHERE workspace_id = ? AND type = ? AND status = 'Executed'
         AND payload ->> '$.leadId' = ? AND payload ->> '$.letter.platform' IS NOT NULL`,
      workspaceId,
      leadMessageAction.type,
      leadId,
    )
    .map(({ letter }) => ({ leadId, ...(JSON.parse(letter) as DirectMessage) }))

/** The conversation that a message to a lead went into is the lead's, unless it is another's. */
async function attachTalk(
  services: Services,
  workspaceId: string,
  { leadId, accountId, conversationId, to }: Sent,
) {
  const { store } = services
  if (store.get('SELECT 1 FROM inbox_threads WHERE lead_id = ? AND account_id = ?', leadId, accountId)) return
  const { access } = requirePublishing(services, workspaceId)
  const externalId = conversationId ?? (await findConversation(access, { accountId, handle: to }))
  const row = externalId && threadAt(store, workspaceId, { kind: 'conversation', accountId, externalId })
  if (row && !row.lead_id) store.write(touch => changeThread(store, touch, row, { lead_id: leadId }))
}
