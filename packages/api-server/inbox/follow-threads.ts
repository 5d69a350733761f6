// People go on writing, whether or not a screen asks the networks: the founder hears of it, and so do Sales and the cases that
// were made of threads.
import { workspacesWith } from '../integrations/connection.ts'
import { readTogether } from '../read-together.ts'
import { accountsOfFreshLeads } from '../sales/fresh-leads.ts'
import { publishingOf } from '../social/publishing.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { freeAccounts, readInbox, STILL_HEARD_MS, sentenceOf } from './read-networks.ts'

/** In the last month, a case that was made there went on, or somebody wrote whom an agent’s draft would answer. */
function hasFollowed(store: Store, workspaceId: string, accountId: string) {
  const lately = fromNow(store, -STILL_HEARD_MS)
  return !!store.get(
    `SELECT 1 FROM inbox_threads t LEFT JOIN cases c ON c.id = t.case_id WHERE t.workspace_id = ? AND account_id = ?
       AND (c.updated_at > ? OR (draft ->> 'by' = 'agent' AND listed ->> 'at' > ?))`,
    workspaceId,
    accountId,
    lately,
    lately,
  )
}

/** Once for all who want to know: X takes money for each look. */
export const followThreads = readTogether(async (services, isStopped) => {
  const { store } = services
  for (const workspaceId of workspacesWith(store, 'zernio')) {
    const publishing = publishingOf(store, workspaceId)
    if (!publishing) continue
    const leads = accountsOfFreshLeads(store, workspaceId)
    const isFollowed = (accountId: string) =>
      leads.includes(accountId) || hasFollowed(store, workspaceId, accountId)
    for (const accountId of freeAccounts(publishing, isFollowed)) {
      if (isStopped()) return
      await readInbox(services, workspaceId, accountId).catch(sentenceOf)
    }
  }
})
