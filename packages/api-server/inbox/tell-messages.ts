import { DAY_MS, socialPlatformName } from '@quorvane/operating-contracts'
import { notify, settle } from '../notifications/notify.ts'
import { tellsOf } from '../sales/keep-said.ts'
import type { Store } from '../store/store.ts'
import { answersByThread, withAnswers } from './answers.ts'
import {
  draftOf,
  isNotice,
  isWaiting,
  lastWord,
  listedOf,
  type ThreadRow,
  threadsOf,
  type Words,
  wordsOf,
} from './thread.ts'

/** What waits for longer is no news. */
const NEWS_MS = 7 * DAY_MS

/**
 * Of an account that is new here, most talks of the last week are over, though the customer's thanks came last. Who was never
 * answered waits.
 */
function isNews(
  store: Store,
  { workspace_id, account_id }: ThreadRow,
  words: Words,
  saidAt: number,
): boolean {
  if (saidAt < store.now().getTime() - NEWS_MS) return false
  const said = words.kind === 'conversation' ? words.messages : []
  if (said.length && said.every(one => one.direction === 'in' || isNotice(one, said))) return true
  const { first } = store.get<{ first: string }>(
    'SELECT min(created_at) AS first FROM inbox_threads WHERE workspace_id = ? AND account_id = ?',
    workspace_id,
    account_id,
  )!
  return saidAt >= Date.parse(first) - DAY_MS
}

/**
 * Networks take an answer to a private message for a while only, Instagram for a day. Of one that went to a case, that
 * tells, and of what most leads write, Sales.
 */
export function tellMessages(store: Store, workspaceId: string) {
  const answers = answersByThread(store, workspaceId)
  const isTold = (id: string, at: number) =>
    store.get(
      'SELECT 1 FROM notifications WHERE workspace_id = ? AND waits_for = ? AND created_at >= ?',
      workspaceId,
      id,
      new Date(at).toISOString(),
    )
  store.write(touch => {
    for (const row of threadsOf(store, workspaceId)) {
      // An agent's draft has news of its own.
      if (row.kind !== 'conversation' || draftOf(row)?.by === 'agent') continue
      const { id, lead_id: leadId } = row
      const isElsewhere = row.case_id || (leadId && tellsOf(store, workspaceId, leadId))
      const listed = listedOf(row)
      const words = withAnswers(wordsOf(row), answers.get(id) ?? [], store.now())
      const last = lastWord(listed, words)
      const saidAt = Date.parse(last.at)
      const waits = isWaiting(row, listed, words, last) && !isElsewhere
      if (waits && (!isNews(store, row, words, saidAt) || isTold(id, saidAt))) continue
      settle(store, touch, workspaceId, id)
      if (!waits) continue
      // Where the thread is open, this counts as read at once: it has to show what was written.
      touch({ workspaceId, entity: 'inbox_thread', id })
      notify(store, touch, workspaceId, {
        kind: 'reply_pending',
        title: `${last.who || 'Somebody'} wrote on ${socialPlatformName(listed.platform)}`,
        body: last.text,
        route: `/growth/inbox/${id}`,
        waitsFor: id,
      })
    }
  })
}
