// Leads answer on their networks too: in the conversations that were attached to them, or in which they were written to.
import type { Services } from '../context.ts'
import { type Answer, answersByThread } from '../inbox/answers.ts'
import { refreshThread } from '../inbox/get-thread.ts'
import { readInbox, sentenceOf } from '../inbox/read-networks.ts'
import { isBehind, listedOf, type ThreadRow, wordsOf } from '../inbox/thread.ts'
import { publishingOf } from '../social/publishing.ts'
import type { Said } from './keep-said.ts'
import { findTalk, sentToLeads, talksWith } from './lead-talks.ts'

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
  const all = sentToLeads(store, workspaceId)
  const sent = all.filter(({ leadId }) => leadIds.includes(leadId))
  if (!publishingOf(store, workspaceId) || !(sent.length || talksWith(store, leadIds).length))
    return leadIds.map(() => [])
  // Its lists tell in which conversations something was said since they were last read.
  await readInbox(services, workspaceId).catch(sentenceOf)
  for (const message of sent) await findTalk(services, workspaceId, message, all).catch(sentenceOf)
  for (const row of talksWith(store, leadIds))
    if (isBehind(listedOf(row), wordsOf(row))) await refreshThread(services, row)
  const answers = answersByThread(store, workspaceId)
  const read = talksWith(store, leadIds)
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
