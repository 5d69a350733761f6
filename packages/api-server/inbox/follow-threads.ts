// People go on writing, whether or not a screen asks the networks: the founder hears of it, and so do cases that were made
// of threads.
import type { Services } from '../context.ts'
import { workspacesWith } from '../integrations/connection.ts'
import { lookOften } from '../look-often.ts'
import { publishingOf } from '../social/publishing.ts'
import { readInbox, sentenceOf } from './read-networks.ts'
import { tellMessages } from './tell-messages.ts'

export const keepThreadsFollowed = (services: Services) =>
  // The service tells comments no sooner.
  lookOften({ everySeconds: 600, name: 'inbox' }, isStopped => followThreads(services, isStopped))

export async function followThreads(services: Services, isStopped = () => false) {
  const { store } = services
  for (const id of workspacesWith(store, 'zernio')) {
    if (isStopped() || !publishingOf(store, id)) continue
    await readInbox(services, id).catch(sentenceOf)
    if (!isStopped()) tellMessages(store, id)
  }
}
