// Finds letters wherever the mailbox keeps them. Its library keeps quiet about some failures, and its answer then looks
// like "no letters". Here they are thrown, so that nobody goes on past a letter that wasn't read.
import type { FetchMessageObject, FetchQueryObject, ImapFlow, SearchObject } from 'imapflow'
import { HEAD, isDraft, type Letter, letterFrom } from './letter.ts'
import type { Mailbox } from './open-mailbox.ts'

/** Mail servers take only so long a question. */
export const MOST_TERMS = 60

/** All letters that match, without drafts, the oldest first. */
export const findLetters = (mailbox: Mailbox, wanted: SearchObject): Promise<Letter[]> =>
  mailbox.read(async client => {
    const letters = new Map<string, Letter>()
    for (const folder of mailbox.folders) {
      await openFolder(client, folder)
      // Somebody who writes to themselves has the same letter in two folders.
      for (const letter of await readHeads(client, mailbox, await search(client, wanted)))
        letters.set(letter.id, letter)
    }
    return inOrder([...letters.values()])
  })

/** All letters in these threads, the oldest first. */
export async function findThreads(
  mailbox: Mailbox,
  threads: Iterable<string>,
  since?: Date,
): Promise<Letter[]> {
  const wanted = [...new Set(threads)].map(threadId => ({ threadId }))
  const found: Letter[] = []
  while (wanted.length)
    found.push(...(await findLetters(mailbox, { or: wanted.splice(0, MOST_TERMS), ...(since && { since }) })))
  return inOrder(found)
}

export const inOrder = (letters: Letter[]) =>
  letters.toSorted(
    (one, other) => Date.parse(one.at) - Date.parse(other.at) || one.place.uid - other.place.uid,
  )

export async function openFolder(client: ImapFlow, folder: string) {
  if (!client.mailbox || client.mailbox.path !== folder) await client.mailboxOpen(folder, { readOnly: true })
}

/** The numbers of the letters that match in the open folder, the oldest first. */
export async function search(client: ImapFlow, wanted: SearchObject): Promise<number[]> {
  const found = await client.search(wanted, { uid: true })
  if (!found) throw new Error('The mailbox refused a search.')
  return found.sort((a, b) => a - b)
}

export async function readHeads(client: ImapFlow, { address }: Mailbox, uids: number[]): Promise<Letter[]> {
  const folder = client.mailbox ? client.mailbox.path : ''
  return (await fetchAll(client, uids, HEAD))
    .filter(row => !isDraft(row))
    .map(row => letterFrom(row, folder, address))
}

/** Every one of these letters, in this order. One that was deleted meanwhile is not found by the next search. */
export async function fetchAll(
  client: ImapFlow,
  uids: number[],
  parts: FetchQueryObject,
): Promise<FetchMessageObject[]> {
  const told = new Map<number, FetchMessageObject>()
  // Between its answers the mailbox tells, in the same form, of letters that the founder reads or stars just now.
  for (const row of uids.length ? await client.fetchAll(uids, parts, { uid: true }) : [])
    told.set(row.uid, { ...told.get(row.uid), ...row })
  const needed = (['envelope', 'threadId', 'bodyParts'] as const).filter(part => parts[part])
  return uids.map(uid => {
    const letter = told.get(uid)
    if (!letter || needed.some(part => !(part in letter))) throw new Error('The mailbox left a letter out.')
    return letter
  })
}
