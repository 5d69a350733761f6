// Leads answer on their networks too: in the conversations that were attached to them, or in which they were written to.
import { leadMessageAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { type Answer, answersSince } from '../inbox/answers.ts'
import { refreshThread } from '../inbox/get-thread.ts'
import { readInbox, sentenceOf, threadAt } from '../inbox/read-networks.ts'
import { changeThread, isBehind, listedOf, type ThreadRow, wordsOf } from '../inbox/thread.ts'
import { findConversation } from '../integrations/zernio/lead-messages.ts'
import { publishingOf, requirePublishing } from '../social/publishing.ts'
import type { Said } from './keep-said.ts'
import type { DirectMessage } from './lead-messenger.ts'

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
  const talks = () =>
    store.all<ThreadRow>(
      `SELECT * FROM inbox_threads WHERE workspace_id = ? AND kind = 'conversation'
         AND lead_id IN (SELECT value FROM json_each(?))`,
      workspaceId,
      JSON.stringify(leadIds),
    )
  const sent = sentTo(services, workspaceId, leadIds)
  if (!publishingOf(store, workspaceId) || !(sent.length || talks().length)) return leadIds.map(() => [])
  // Its lists tell in which conversations something was said since they were last read.
  await readInbox(services, workspaceId).catch(sentenceOf)
  for (const message of sent) await attachTalk(services, workspaceId, message).catch(sentenceOf)
  for (const row of talks()) if (isBehind(listedOf(row), wordsOf(row))) await refreshThread(services, row)
  const answers = answersSince(store, workspaceId)
  const read = talks()
  return leadIds.map(id =>
    read
      .filter(row => row.lead_id === id)
      .flatMap(row => saidIn(row, answers.get(row.id) ?? []))
      .sort((one, other) => Date.parse(one.at) - Date.parse(other.at)),
  )
}

function saidIn(row: ThreadRow, answers: readonly Answer[]): Said[] {
  const { platform } = listedOf(row)
  const words = wordsOf(row)
  const theirs = words.kind === 'conversation' ? words.messages.filter(one => one.direction === 'in') : []
  const ours = answers.filter(({ state }) => state === 'succeeded')
  return [
    ...theirs.map(one => ({ kind: 'reply' as const, messageId: one.id, text: one.text, at: one.createdAt })),
    ...ours.map(one => ({ kind: 'sent' as const, messageId: one.actionId, text: one.text, at: one.at })),
  ].map(one => ({ ...one, platform }))
}

type Sent = DirectMessage & { leadId: string; sentAt: string }

/** The newest first: its conversation counts where the lead had another handle before. */
const sentTo = ({ store }: Services, workspaceId: string, leadIds: readonly string[]): Sent[] =>
  store
    .all<{ leadId: string; letter: string; sentAt: string }>(
      `SELECT payload ->> '$.leadId' AS leadId, payload -> '$.letter' AS letter, created_at AS sentAt FROM actions
       WHERE workspace_id = ? AND type = ? AND status = 'Executed' AND payload ->> '$.letter.platform' IS NOT NULL
         AND payload ->> '$.leadId' IN (SELECT value FROM json_each(?)) ORDER BY rowid DESC`,
      workspaceId,
      leadMessageAction.type,
      JSON.stringify(leadIds),
    )
    .map(({ letter, ...row }) => ({ ...row, ...(JSON.parse(letter) as DirectMessage) }))

/** The conversation that a message to a lead went into is the lead's, unless it is another's. */
async function attachTalk(services: Services, workspaceId: string, message: Sent) {
  const { store } = services
  const { leadId, accountId, conversationId } = message
  const externalId = conversationId ?? (await begunBy(services, workspaceId, message))
  const row = externalId && threadAt(store, workspaceId, { kind: 'conversation', accountId, externalId })
  if (row && !row.lead_id) store.write(touch => changeThread(store, touch, row, { lead_id: leadId }))
}

/** The conversation that a message began; none once the lead has one that wasn't there before it. */
async function begunBy(
  services: Services,
  workspaceId: string,
  { leadId, accountId, to, sentAt }: Sent,
): Promise<string | null> {
  const known = services.store.get(
    `SELECT 1 FROM inbox_threads WHERE kind = 'conversation' AND lead_id = ? AND account_id = ? AND created_at >= ?`,
    leadId,
    accountId,
    sentAt,
  )
  if (known) return null
  const { access } = requirePublishing(services, workspaceId)
  return findConversation(access, { accountId, handle: to })
}
