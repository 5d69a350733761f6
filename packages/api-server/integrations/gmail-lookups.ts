// The mailbox's library keeps quiet about some failures, and its answer then looks like "no letters". Here they are
// thrown, so that nobody goes on past a letter that wasn't read.
import type { FetchMessageObject, FetchQueryObject, ImapFlow, SearchObject } from 'imapflow'

/** The numbers of the letters that match, the oldest first. */
export async function findLetters(client: ImapFlow, wanted: SearchObject): Promise<number[]> {
  const found = await client.search(wanted, { uid: true })
  if (!found) throw new Error('The mailbox refused a search.')
  return found.sort((a, b) => a - b)
}

/** Every one of these letters, in this order. One that was deleted meanwhile is not found by the next search. */
export async function fetchLetters(
  client: ImapFlow,
  uids: number[],
  parts: FetchQueryObject,
): Promise<FetchMessageObject[]> {
  const told = new Map<number, FetchMessageObject>()
  // Between its answers the mailbox tells, in the same form, of letters that the founder reads or stars just now.
  for (const row of uids.length ? await client.fetchAll(uids, parts, { uid: true }) : [])
    told.set(row.uid, { ...told.get(row.uid), ...row })
  const needed = (['envelope', 'threadId', 'source'] as const).filter(part => parts[part])
  return uids.map(uid => {
    const letter = told.get(uid)
    if (!letter || needed.some(part => !(part in letter))) throw new Error('The mailbox left a letter out.')
    return letter
  })
}
