// What people wrote in their letters. Only the parts that hold words are fetched: a photo in between is often larger than
// all that anybody would wait for.
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { MessageStructureObject } from 'imapflow'
import PostalMime from 'postal-mime'
import { withSigns } from '../../windows-signs.ts'
import type { Letter } from './letter.ts'
import { withoutQuote } from './letter-quote.ts'
import { letterText } from './letter-text.ts'
import { fetchAll, openFolder } from './letters.ts'
import type { Mailbox } from './open-mailbox.ts'

/** Nobody reads longer ones. */
const LONGEST_PART = 300_000
const MOST_PARTS = 20

type Part = MessageStructureObject

/** Of each letter, in their order, without what it quotes; empty where nobody can read it. */
export const readWords = (mailbox: Mailbox, letters: readonly Letter[]): Promise<string[]> =>
  mailbox.read(async client => {
    const words = new Map<Letter, string>()
    // Those with the same parts can be asked for together, and most have.
    for (const [asked, alike] of groupedBy(letters, askedOf)) {
      const { folder } = alike[0]!.place
      await openFolder(client, folder)
      const bodyParts = partsOf(alike[0]!).map(part => ({ key: keyOf(part), maxLength: LONGEST_PART }))
      const uids = alike.map(({ place }) => place.uid)
      const rows = asked ? await fetchAll(client, uids, { bodyParts }) : []
      for (const [at, letter] of alike.entries())
        words.set(letter, await wordsOf(letter, rows[at]?.bodyParts ?? new Map()))
    }
    return letters.map(letter => words.get(letter)!)
  })

function groupedBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>()
  for (const item of items) groups.set(keyOf(item), [...(groups.get(keyOf(item)) ?? []), item])
  return groups
}

/** A letter of one part has no number for it. */
const keyOf = ({ part }: Part) => part ?? 'text'

const hasWords = ({ type, disposition }: Part) =>
  disposition !== 'attachment' && /^(text\/(plain|html)|message\/rfc822)$/.test(type)

const wordParts = (part: Part): Part[] =>
  hasWords(part)
    ? [part]
    : part.type.startsWith('multipart/')
      ? (part.childNodes ?? []).flatMap(wordParts)
      : []

/** What programs add by themselves: signatures, keys, visiting cards, and the file of an invitation. */
const BY_ITSELF = /signature$|pgp-keys$|vcard$|calendar$|\/ics$/
/** Phones put photos into the page, as others do with the logo of a signature. */
const LARGEST_LOGO = 100_000

/** A photo or document came with it. */
export const hasFile = ({ structure, isBounce }: Letter) => !isBounce && !!structure && holdsFile(structure)

const holdsFile = ({ type, childNodes = [] }: Part): boolean =>
  childNodes.some(inner =>
    inner.type.startsWith('multipart/')
      ? holdsFile(inner)
      : !BY_ITSELF.test(inner.type) &&
        (inner.disposition === 'attachment' ||
          (type === 'multipart/mixed' && !hasWords(inner)) ||
          (inner.type.startsWith('image/') && (inner.size ?? 0) > LARGEST_LOGO)),
  )

/** What a mail server sends back begins with its own words. */
const partsOf = ({ structure, isBounce }: Letter) =>
  structure ? wordParts((isBounce && structure.childNodes?.[0]) || structure).slice(0, MOST_PARTS) : []

const askedOf = (letter: Letter) => {
  const keys = partsOf(letter).map(keyOf)
  return keys.length ? [letter.place.folder, ...keys].join(' ') : ''
}

async function wordsOf(letter: Letter, bodies: Map<string, Buffer>): Promise<string> {
  const texts = new Map<Part, string>()
  for (const part of partsOf(letter)) {
    // A long letter takes a tenth of a second, and a thread may hold a hundred: whoever else waits goes in between.
    await nextTurn()
    texts.set(part, await textOf(part, bodies.get(keyOf(part)) ?? Buffer.alloc(0)))
  }
  const said = (part: Part): string => {
    if (texts.has(part)) return texts.get(part)!
    const inner = (part.childNodes ?? []).map(said).filter(Boolean)
    // Each says the same in another form, the plainest first.
    return part.type === 'multipart/alternative' ? (inner[0] ?? '') : inner.join('\n\n')
  }
  return letter.structure ? withoutQuote(said(letter.structure)) : ''
}

async function textOf({ type, parameters = {}, encoding = '7bit' }: Part, body: Buffer): Promise<string> {
  const { charset = 'utf-8', format = 'fixed', delsp = 'no' } = parameters
  const plain = (value: string) => value.replace(/[^\w.:-]/g, '')
  const head = [
    `Content-Type: ${type}; charset=${plain(charset)}; format=${plain(format)}; delsp=${plain(delsp)}`,
    `Content-Transfer-Encoding: ${plain(encoding)}`,
  ]
  // A letter within the letter has a head of its own.
  const whole =
    type === 'message/rfc822' ? body : Buffer.concat([Buffer.from(`${head.join('\r\n')}\r\n\r\n`), body])
  const letter = await PostalMime.parse(whole).catch(() => null)
  return withSigns(letter?.text?.trim() || letterText(letter?.html ?? ''))
}
