// People go on writing, whether or not a screen asks the networks: the founder hears of it, and so do cases that were made
// of threads.
import { customerWaits } from '../cases/needs-founder.ts'
import type { Services } from '../context.ts'
import { workspacesWith } from '../integrations/connection.ts'
import { lookOften } from '../look-often.ts'
import { publishingOf } from '../social/publishing.ts'
import type { Store } from '../store/store.ts'
import { freeAccounts, readInbox, STILL_HEARD_MS, sentenceOf } from './read-networks.ts'
import { tellMessages } from './tell-messages.ts'

export const keepThreadsFollowed = (services: Services) =>
  // The service tells comments no sooner.
  lookOften({ everySeconds: 600, name: 'inbox' }, isStopped => followThreads(services, isStopped))

/** Somebody waits in a case, or spoke there lately, or what an agent drafted may be answered already. */
const hasFollowed = (store: Store, workspaceId: string, accountId: string) =>
  !!store.get(
    `SELECT 1 FROM inbox_threads t LEFT JOIN cases c ON c.id = t.case_id
     WHERE t.workspace_id = ? AND account_id = ? AND (draft ->> 'by' = 'agent' OR ${customerWaits('c')}
       OR (SELECT max(written_at) FROM case_messages WHERE case_id = c.id) > ?)`,
    workspaceId,
    accountId,
    new Date(store.now().getTime() - STILL_HEARD_MS).toISOString(),
  )

export async function followThreads(services: Services, isStopped = () => false) {
  const { store } = services
  for (const workspaceId of workspacesWith(store, 'zernio')) {
    const publishing = publishingOf(store, workspaceId)
    if (!publishing) continue
    const isFollowed = (accountId: string) => hasFollowed(store, workspaceId, accountId)
    for (const accountId of freeAccounts(publishing, isFollowed)) {
      if (isStopped()) return
      await readInbox(services, workspaceId, accountId).catch(sentenceOf)
    }
    if (!isStopped()) tellMessages(store, workspaceId)
  }
}
