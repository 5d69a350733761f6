// Leads answer on their networks too: in the conversations that were attached to them, or in which they were written to.
import type { Services } from '../context.ts'
import { type Answer, answersByThread, likeSent } from '../inbox/answers.ts'
import { refreshThread } from '../inbox/get-thread.ts'
import { costsMoney, freeAccounts, readInbox, sentenceOf } from '../inbox/read-networks.ts'
import { isBehind, lastHeard, lastSpoken, listedOf, type ThreadRow, wordsOf } from '../inbox/thread.ts'
import type { DirectMessage } from '../integrations/zernio/inbox.ts'
import { publishingOf } from '../social/publishing.ts'
import type { Said } from './keep-said.ts'
import { findTalk, sentToLeads, talksWith } from './lead-talks.ts'

interface ByClock {
  /** They are being read for all. */
  lists: Promise<void>
  /** The leads who may cost money. */
  fresh: readonly string[]
}

/**
 * What each lead said there, and what the founder answered, the oldest first. What a network can't tell now is found the
 * next time.
 */
export async function readTalks(
  services: Services,
  workspaceId: string,
  leadIds: readonly string[],
  byClock?: ByClock,
): Promise<Said[][]> {
  const { store } = services
  const all = sentToLeads(store, workspaceId)
  const sent = all.filter(({ leadId }) => leadIds.includes(leadId))
  const publishing = publishingOf(store, workspaceId)
  if (!publishing || !(sent.length || talksWith(store, leadIds).length)) return leadIds.map(() => [])
  const theirs = [...sent.map(one => one.accountId), ...talksWith(store, leadIds).map(row => row.account_id)]
  // Its lists tell in which conversations something was said since they were last read.
  if (byClock) await byClock.lists
  else
    for (const accountId of freeAccounts(publishing, id => theirs.includes(id)))
      await readInbox(services, workspaceId, accountId).catch(sentenceOf)
  const mayAsk = (leadId: string | null, accountId: string) =>
    !byClock || byClock.fresh.includes(leadId!) || !costsMoney(publishing, accountId)
  for (const message of sent)
    if (mayAsk(message.leadId, message.accountId))
      await findTalk(services, workspaceId, message, all).catch(sentenceOf)
  for (const row of talksWith(store, leadIds))
    if (mayAsk(row.lead_id, row.account_id) && isBehind(listedOf(row), wordsOf(row)))
      await refreshThread(services, row)
  const answers = answersByThread(store, workspaceId)
  const read = talksWith(store, leadIds)
  return leadIds.map(id => {
    const letters = sent.filter(({ leadId }) => leadId === id).map(({ text, sentAt: at }) => ({ text, at }))
    return read
      .filter(row => row.lead_id === id)
      .flatMap(row => saidInTalk(row, answers.get(row.id) ?? [], letters))
      .sort((one, other) => Date.parse(one.at) - Date.parse(other.at))
  })
}

type Sent = Pick<Answer, 'text' | 'at'>

function saidInTalk(row: ThreadRow, answers: readonly Answer[], letters: readonly Sent[]): Said[] {
  const { platform } = listedOf(row)
  const words = wordsOf(row)
  const messages = words.kind === 'conversation' ? words.messages : []
  const theirs = messages.filter(({ direction }) => direction === 'in')
  const ours = answers.filter(({ state }) => state === 'succeeded')
  const tried = answers.filter(({ state }) => state !== 'failed')
  const there = answeredThere(messages, [...tried, ...letters])
  return [
    ...theirs.map(one => ({ kind: 'reply' as const, messageId: one.id, text: one.text, at: one.createdAt })),
    ...there.map(one => ({
      kind: 'sent' as const,
      messageId: one.id,
      text: one.text,
      at: one.createdAt,
      isFromPhone: true,
    })),
    ...ours.map(one => ({ kind: 'sent' as const, messageId: one.actionId, text: one.text, at: one.at })),
  ].map(one => ({ ...one, platform }))
}

/** Networks may change the words of what was sent from here, and show it a little later. */
const SHOWN_MS = 2 * 60_000

/** The last word of a talk, where the founder gave it in the network itself, as on the phone. */
function answeredThere(messages: readonly DirectMessage[], fromHere: readonly Sent[]): DirectMessage[] {
  const last = lastSpoken(messages)
  const asked = lastHeard(messages.filter(({ direction }) => direction === 'in'))
  // Of a talk in which neither they nor Sales said anything, it knows nothing.
  if (last?.direction !== 'out' || !(asked || fromHere.length)) return []
  const since = Date.parse(asked?.createdAt ?? '') || 0
  const isShown = ({ at }: Sent) =>
    Date.parse(at) > since && Date.parse(last.createdAt) - Date.parse(at) < SHOWN_MS
  return fromHere.some(one => isShown(one) || likeSent(one)(last.text, last.createdAt)) ? [] : [last]
}
