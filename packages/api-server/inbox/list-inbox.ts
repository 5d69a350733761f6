import { publishingOf } from '../social/publishing.ts'
import { inWorkspace } from '../trpc.ts'
import { type Answer, answersByThread, withAnswers } from './answers.ts'
import { lookAtInbox } from './read-networks.ts'
import type { InboxItem, InboxList } from './records.ts'
import { isWaiting, lastWord, listedOf, type ThreadRow, threadsOf, wordsOf } from './thread.ts'

const MOST = 400

/** Asks the networks at this moment. */
export const listInbox = inWorkspace.query(async ({ ctx }): Promise<InboxList> => {
  const { store, workspace } = ctx
  const connected = publishingOf(store, workspace.id) !== null
  const errors = await lookAtInbox(ctx, workspace.id)
  const now = store.now()
  const answers = answersByThread(store, workspace.id)
  // The founder may have chosen other accounts meanwhile.
  const publishing = publishingOf(store, workspace.id)
  const items = threadsOf(store, workspace.id)
    .map(row => itemOf(row, answers.get(row.id) ?? [], now))
    .sort((one, other) => Date.parse(other.at) - Date.parse(one.at))
    .slice(0, MOST)
  const accounts = new Map(
    items.map(({ accountId: id, platform, accountLabel: label }) => [id, { id, platform, label }]),
  )
  for (const { id, platform, label } of publishing?.accounts ?? [])
    if (publishing!.selectedIds.includes(id)) accounts.set(id, { id, platform, label })
  return {
    items,
    accounts: [...accounts.values()],
    errors,
    waiting: items.filter(({ waiting }) => waiting).length,
    connected,
  }
})

function itemOf(row: ThreadRow, answers: readonly Answer[], now: Date): InboxItem {
  const listed = listedOf(row)
  const words = withAnswers(wordsOf(row), answers, now)
  const last = lastWord(listed, words)
  const isUnderPost = row.kind === 'comments'
  return {
    threadId: row.id,
    kind: row.kind,
    accountId: row.account_id,
    accountLabel: listed.accountLabel,
    platform: listed.platform,
    title: isUnderPost ? listed.text || 'A post without text' : listed.who || 'Somebody',
    preview: last.isOurs ? `You: ${last.text}` : isUnderPost ? `${last.who}: ${last.text}` : last.text,
    at: last.at,
    waiting: isWaiting(row, listed, words, last),
    hasDraft: row.draft !== null,
    leadId: row.lead_id,
    caseId: row.case_id,
  }
}
