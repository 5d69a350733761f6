// Who wrote a letter, and whether a person did, from its head alone. A company's shared address, such as support@, is often
// a Google Group: its letters look like those of a mailing list and may name the group as their writer.
import type { FetchMessageObject } from 'imapflow'

export const HEAD = {
  envelope: true,
  internalDate: true,
  flags: true,
  labels: true,
  threadId: true,
  headers: ['list-id', 'list-unsubscribe', 'precedence', 'auto-submitted', 'x-original-sender'],
}

export const timeOf = ({ internalDate }: FetchMessageObject) => new Date(internalDate ?? 0).getTime()

export const isDraft = ({ flags, labels }: FetchMessageObject) =>
  Boolean(flags?.has('\\Draft') || labels?.has('\\Draft') || labels?.has('\\Drafts'))

/** Its lines of one name; a long one may be folded over several. */
const linesOf = ({ headers }: FetchMessageObject, name: string): string[] =>
  (headers?.toString() ?? '')
    .replace(/\r?\n[ \t]+/g, ' ')
    .split(/\r?\n/)
    .filter(line => line.toLowerCase().startsWith(`${name}:`))
    .map(line => line.slice(name.length + 1).trim())

const domainOf = (address: string) => address.slice(address.lastIndexOf('@') + 1).toLowerCase()
const EVERYBODYS = new Set(['gmail.com', 'googlemail.com'])

/** None where anybody can have an address. */
function companyOf(own: string): string | null {
  const domain = domainOf(own)
  return EVERYBODYS.has(domain) ? null : domain
}

/** It came through a group of the company's own. */
function isThroughGroup(letter: FetchMessageObject, own: string): boolean {
  const company = companyOf(own)
  return company !== null && linesOf(letter, 'list-id').some(id => id.toLowerCase().endsWith(`.${company}>`))
}

const writerOf = (letter: FetchMessageObject, own: string) =>
  (
    (isThroughGroup(letter, own) && linesOf(letter, 'x-original-sender')[0]) ||
    letter.envelope?.from?.[0]?.address ||
    ''
  ).toLowerCase()

/** Where its writer wants answers: a form on a website sends in its own name. */
export function answerAddress(letter: FetchMessageObject, own: string): string {
  const wanted = letter.envelope?.replyTo?.[0]?.address?.toLowerCase()
  const writer = writerOf(letter, own)
  // A group may ask for answers to itself, which the customer wouldn't get.
  const isGroup = wanted && domainOf(wanted) === companyOf(own) && isThroughGroup(letter, own)
  return wanted && !isGroup ? wanted : writer
}

/** Also what a colleague wrote, or the founder by another of the company's addresses. */
export function isOwn(letter: FetchMessageObject, own: string): boolean {
  const isOurs = (address: string) => address === own.toLowerCase() || domainOf(address) === companyOf(own)
  return (
    Boolean(letter.labels?.has('\\Sent')) ||
    (isOurs(writerOf(letter, own)) && isOurs(answerAddress(letter, own)))
  )
}

const MACHINE = /^(no-?reply|do-?not-?reply|mailer-daemon|postmaster|bounces?|newsletter|notifications?)\b/
const OF_THE_GROUP = /googlegroups\.com|groups\.google\.com/i

export function isAutomatic(letter: FetchMessageObject, own: string): boolean {
  if (MACHINE.test(answerAddress(letter, own).replace(/[._]/g, '-'))) return true
  if (linesOf(letter, 'auto-submitted').some(how => !/^no\b/i.test(how))) return true
  const isGroups = isThroughGroup(letter, own)
  return (
    linesOf(letter, 'precedence').some(how =>
      (isGroups ? /^(bulk|junk)/i : /^(bulk|list|junk)/i).test(how),
    ) ||
    // What a group brings may be a newsletter all the same.
    linesOf(letter, 'list-unsubscribe').some(way => !(isGroups && OF_THE_GROUP.test(way))) ||
    (!isGroups && linesOf(letter, 'list-id').length > 0)
  )
}
