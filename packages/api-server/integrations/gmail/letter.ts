// A letter as its head tells it: who wrote, whether a person did, to whom, and what it goes on from. A company's shared
// address, such as support@, is often a Google Group: its letters look like those of a mailing list and may name the
// group as their writer.
import { NO_CASE } from '@quorvane/operating-contracts'
import type { FetchMessageObject, MessageStructureObject } from 'imapflow'
import { withSigns } from '../../windows-signs.ts'
import { domainOf, isEverybodys, isSameAddress } from './email-address.ts'
import { isGenuine } from './genuine.ts'

export interface Person {
  /** Where answers reach them. */
  address: string
  /** Empty where the letter names none. */
  name: string
}

export interface Letter {
  /** By which other letters name it. */
  id: string
  /** Gmail's own, for what it shows as one conversation. */
  thread: string
  at: string
  subject: string
  /**
   * The founder or a colleague, somebody else, or a machine that asks for nothing. "unproven": in the company's name, and
   * nothing tells that it is the company's.
   */
  by: 'us' | 'unproven' | 'person' | 'machine'
  /** Of a machine's: how a person may have written it all the same. Help desks and groups mark all letters so. */
  through: 'desk' | 'group' | null
  from: Person
  /** Who sent it, wherever they want answers. */
  writer: string
  /** Everybody who got it, as far as it says. */
  to: string[]
  /** The letters that it goes on from, the latest first. */
  answers: string[]
  /** A machine says that a letter did not arrive. */
  isBounce: boolean
  /** It has the founder's label for what is no case. See `isNotice`. */
  isNoCase: boolean
  /** None where its parts can't be told. */
  structure: MessageStructureObject | undefined
  /** Where the mailbox keeps it. */
  place: { folder: string; uid: number }
}

/** What the founder calls no case. An answer never is: a filter for orders also finds “Re: Your order”. */
export const isNotice = ({ isNoCase, answers }: Letter) => isNoCase && !answers.length

export const HEAD = {
  envelope: true,
  internalDate: true,
  flags: true,
  labels: true,
  threadId: true,
  bodyStructure: true,
  headers: [
    'list-id',
    'list-unsubscribe',
    'precedence',
    'auto-submitted',
    'x-autoreply',
    'x-original-sender',
    'references',
    'authentication-results',
    'x-original-authentication-results',
  ],
}

export const isDraft = ({ flags, labels }: FetchMessageObject) =>
  Boolean(flags?.has('\\Draft') || labels?.has('\\Draft') || labels?.has('\\Drafts'))

export function letterFrom(row: FetchMessageObject, folder: string, own: string): Letter {
  const { envelope = {}, uid } = row
  const told = { row, own, answers: answersOf(row) }
  const isBounce = reportOf(row) === 'delivery-status' || BOUNCER.test(envelope.from?.[0]?.address ?? '')
  const mark = isBounce ? 'program' : markOf(told)
  return {
    id: envelope.messageId || row.emailId || String(uid),
    thread: row.threadId ?? '',
    at: new Date(row.internalDate ?? 0).toISOString(),
    subject: withSigns(envelope.subject ?? ''),
    by: mark ? 'machine' : !isOurs(told) ? 'person' : isProven(told) ? 'us' : 'unproven',
    through: mark === 'program' || isOurs(told) ? null : mark,
    from: correspondentOf(told),
    writer: writerOf(told).address,
    to: addressesOf([...(envelope.to ?? []), ...(envelope.cc ?? [])]),
    answers: told.answers,
    isBounce,
    isNoCase: [...(row.labels ?? [])].some(label => label.toLowerCase() === NO_CASE.toLowerCase()),
    structure: row.bodyStructure,
    place: { folder, uid },
  }
}

interface Told {
  row: FetchMessageObject
  /** The mailbox's address. */
  own: string
  answers: string[]
}

const addressesOf = (people: { address?: string | undefined }[] = []) =>
  people.flatMap(({ address }) => address?.toLowerCase() || [])

/** Its lines of one name; a long one may be folded over several. */
const linesOf = ({ headers }: FetchMessageObject, name: string): string[] =>
  (headers?.toString() ?? '')
    .replace(/\r?\n[ \t]+/g, ' ')
    .split(/\r?\n/)
    .filter(line => line.toLowerCase().startsWith(`${name}:`))
    .map(line => line.slice(name.length + 1).trim())

function answersOf(row: FetchMessageObject): string[] {
  const named = [...linesOf(row, 'references'), row.envelope?.inReplyTo ?? ''].join(' ')
  return [...new Set((named.match(/<[^<>\s]+>/g) ?? []).reverse())]
}

/** None where anybody can have an address. */
const companyOf = (own: string) => (isEverybodys(own) ? null : domainOf(own))

const isCompanys = (address: string, own: string) =>
  isSameAddress(address, own) || domainOf(address) === companyOf(own)

/** It came through a group of the company's own. */
function isThroughGroup({ row, own }: Told): boolean {
  const company = companyOf(own)
  return company !== null && linesOf(row, 'list-id').some(id => id.toLowerCase().endsWith(`.${company}>`))
}

function writerOf(told: Told): Person {
  const [original] = isThroughGroup(told) ? linesOf(told.row, 'x-original-sender') : []
  const { address = '', name = '' } = told.row.envelope?.from?.[0] ?? {}
  if (original && !isSameAddress(original, address)) return { address: original.toLowerCase(), name: '' }
  return { address: address.toLowerCase(), name: withSigns(name) }
}

/** Where its writer wants answers: a form on a website sends in its own name. The company itself is never meant. */
function correspondentOf(told: Told): Person {
  const writer = writerOf(told)
  const replies = told.row.envelope?.replyTo ?? []
  const wanted = replies.find(({ address }) => address && !isCompanys(address, told.own))
  if (!wanted?.address) return writer
  const name = withSigns(wanted.name ?? '')
  if (isSameAddress(wanted.address, writer.address)) return { ...writer, name: writer.name || name }
  // What a form calls itself is nobody's name. Not every address tells that it is one, but none answers a letter.
  const isForms = !told.answers.length || isCompanys(writer.address, told.own) || isMachines(writer.address)
  return { address: wanted.address.toLowerCase(), name: name || (isForms ? '' : writer.name) }
}

const isSent = ({ labels }: FetchMessageObject) => Boolean(labels?.has('\\Sent'))

/** A group passes on in the company's own name what it got, and notes how that came. */
function isProven(told: Told): boolean {
  const { row } = told
  const { address } = writerOf(told)
  return (
    isSent(row) ||
    (isGenuine(linesOf(row, 'authentication-results'), address) &&
      (!isThroughGroup(told) || isGenuine(linesOf(row, 'x-original-authentication-results'), address)))
  )
}

/** Also what a colleague wrote, or the founder by another of the company's addresses. */
function isOurs(told: Told): boolean {
  const { row, own, answers } = told
  if (!isSent(row) && !isCompanys(writerOf(told).address, own)) return false
  // A form on the website may send by the founder's own mailbox, to the company and in a customer's name.
  const isForms =
    !answers.length &&
    !isCompanys(correspondentOf(told).address, own) &&
    (row.labels?.has('\\Inbox') || addressesOf(row.envelope?.to).some(address => isCompanys(address, own)))
  return !isForms
}

const BOUNCER = /^(mailer-daemon|postmaster)@/i
/** Customers may be called Mailer, rent out bounce houses, or keep an address of their own for newsletters. */
const MACHINES = [
  /^(no-?reply|do-?not-?reply|mailer-daemon|postmaster|bounces?|newsletter|notifications?)\b/,
  /^(auto-?confirm|automated|mailer|transactions?|alerts)[@+]/,
  /-(no-?reply|do-?not-?reply|notifications?)[@+]/,
]
const isMachines = (address: string) => MACHINES.some(name => name.test(address.replace(/[._]/g, '-')))
const OF_THE_GROUP = /googlegroups\.com|groups\.google\.com/i

/** What a mail server or program reports, such as that a letter was read. */
const reportOf = ({ bodyStructure }: FetchMessageObject) =>
  bodyStructure?.type === 'multipart/report' ? (bodyStructure.parameters?.['report-type'] ?? '') : null

const AUTOMATIC = /auto|otomat|автомат|αυτόματ|自动|自動|자동|אוטומט|تلقائي/i

/** As Outlook begins its subject, in each language: "Automatic reply: ". */
function isAbsenceNote({ row }: Told): boolean {
  const [before = '', subject] = (row.envelope?.subject ?? '').split(/[:：]/, 2)
  return subject !== undefined && AUTOMATIC.test(before)
}

/** How it says that no person wrote it: a program did by itself, or it was sent as help desks or as groups send. */
function markOf(told: Told): 'program' | 'desk' | 'group' | null {
  const { row } = told
  const says = (name: string, how: RegExp) => linesOf(row, name).some(line => how.test(line))
  if (reportOf(row) !== null || linesOf(row, 'x-autoreply').length) return 'program'
  if (isMachines(correspondentOf(told).address)) return 'program'
  if (says('auto-submitted', /^(?!no\b|auto-generated\b)/i) || says('precedence', /^(junk|auto)/i))
    return 'program'
  if (says('auto-submitted', /^auto-generated\b/i) || says('precedence', /^bulk/i))
    return isAbsenceNote(told) ? 'program' : 'desk'
  const isOwnGroups = isThroughGroup(told)
  const isGroups =
    (!isOwnGroups && (says('precedence', /^list/i) || linesOf(row, 'list-id').length > 0)) ||
    // What a group brings may be a newsletter all the same.
    linesOf(row, 'list-unsubscribe').some(way => !(isOwnGroups && OF_THE_GROUP.test(way)))
  return isGroups ? 'group' : null
}
