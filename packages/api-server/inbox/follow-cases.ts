// People go on writing in the threads that became cases, whether or not a screen asks the networks.
import type { Services } from '../context.ts'
import { lookOften } from '../look-often.ts'
import { publishingOf } from '../social/publishing.ts'
import { readInbox, sentenceOf } from './read-networks.ts'

export const keepCasesFed = (services: Services) =>
  // The service tells comments no sooner.
  lookOften({ everySeconds: 600, name: 'inbox' }, async isStopped => {
    const { store } = services
    const fed = store.all<{ id: string }>(
      'SELECT DISTINCT workspace_id AS id FROM inbox_threads WHERE case_id IS NOT NULL',
    )
    for (const { id } of fed)
      if (!isStopped() && publishingOf(store, id)) await readInbox(services, id).catch(sentenceOf)
  })
