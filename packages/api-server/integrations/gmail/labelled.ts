// Letters that the founder labelled as no case. The label can come at any time, and stays: each look finds all of them again.
import { NO_CASE } from '@quorvane/operating-contracts'
import { isNotice } from './letter.ts'
import { openFolder, readHeads, search } from './letters.ts'
import type { Mailbox } from './open-mailbox.ts'

const MOST_AT_ONCE = 500

/** By where they lie, so that each is read once. An answer has none. */
const ids = new Map<string, string>()

/** Their ids. Of very many, the rest follows with the next look. */
export const findLabelled = (mailbox: Mailbox, since: Date): Promise<string[]> =>
  mailbox.read(async client => {
    const found: string[] = []
    for (const folder of mailbox.folders) {
      await openFolder(client, folder)
      const { uidValidity } = client.mailbox || {}
      const placeOf = (uid: number) => [mailbox.address, folder, uidValidity, uid].join(' ')
      const uids = await search(client, { labels: { has: [NO_CASE] }, since })
      const unread = uids.filter(uid => !ids.has(placeOf(uid))).slice(-MOST_AT_ONCE)
      // The search may bring others of their conversations.
      for (const letter of await readHeads(client, mailbox, unread))
        if (letter.isNoCase) ids.set(placeOf(letter.place.uid), isNotice(letter) ? letter.id : '')
      found.push(...uids.flatMap(uid => ids.get(placeOf(uid)) || []))
    }
    return found
  })
