// People go on writing, whether or not a screen asks the networks: cases that were made of threads hear it, and what an
// agent drafted may be answered already.
import type { Services } from '../context.ts'
import { lookOften } from '../look-often.ts'
import { publishingOf } from '../social/publishing.ts'
import { readInbox, sentenceOf } from './read-networks.ts'

export const keepThreadsFollowed = (services: Services) =>
  // The service tells comments no sooner.
  lookOften({ everySeconds: 600, name: 'inbox' }, async isStopped => {
    const { store } = services
    const followed = store.all<{ id: string }>(
      `SELECT DISTINCT workspace_id AS id FROM inbox_threads
       WHERE case_id IS NOT NULL OR draft ->> 'by' = 'agent'`,
    )
    for (const { id } of followed)
      if (!isStopped() && publishingOf(store, id)) await readInbox(services, id).catch(sentenceOf)
  })
