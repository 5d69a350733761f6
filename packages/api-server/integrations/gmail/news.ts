// Which letters are new. The cursor names the last one that was looked at in each folder; the mailbox says when it has
// numbered them anew.
import type { ImapFlow } from 'imapflow'
import type { Letter } from './letter.ts'
import { openFolder, readHeads, search } from './letters.ts'
import type { Mailbox } from './open-mailbox.ts'

const MOST_AT_ONCE = 50

interface News {
  letters: Letter[]
  cursor: string
  more: boolean
}

/** The next ones after the cursor; without it, those since some day. */
export const readNews = (mailbox: Mailbox, cursor: string | null, since: Date): Promise<News> =>
  mailbox.read(async client => {
    const seen = cursor?.split(' ') ?? []
    const news: News[] = []
    for (const [at, folder] of mailbox.folders.entries()) {
      await openFolder(client, folder)
      news.push(await newsIn(client, mailbox, seen[at], since))
    }
    return {
      letters: news.flatMap(({ letters }) => letters),
      cursor: news.map(one => one.cursor).join(' '),
      more: news.some(({ more }) => more),
    }
  })

async function newsIn(
  client: ImapFlow,
  mailbox: Mailbox,
  cursor: string | undefined,
  since: Date,
): Promise<News> {
  const { uidValidity, uidNext } = client.mailbox || {}
  if (!uidValidity || !uidNext) throw new Error('The mailbox did not say how it numbers its letters.')
  const [numbering, seen] = cursor?.split(':') ?? []
  const last = numbering === String(uidValidity) ? Number(seen) : null
  // "*" is the newest letter, also when it was seen before.
  const found = await search(client, last === null ? { since } : { uid: `${last + 1}:*` })
  const fresh = found.filter(uid => uid > (last ?? 0))
  const page = fresh.slice(0, MOST_AT_ONCE)
  return {
    letters: await readHeads(client, mailbox, page),
    cursor: `${uidValidity}:${page.at(-1) ?? last ?? uidNext - 1}`,
    more: fresh.length > page.length,
  }
}
