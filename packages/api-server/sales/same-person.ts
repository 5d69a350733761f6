// A person is on record once: by their address, or by their name on a network. Two people may have one name, so that only
// asks whether they are the same.
import { isSameHandle, type SalesLead } from '@quorvane/operating-contracts'
import { domainOf, oneAddress } from '../integrations/gmail/email-address.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { rowsOf } from './sales.ts'
import { documentOf } from './sales-record.ts'

type Person = Partial<Pick<SalesLead, 'title' | 'company' | 'contactName' | 'email' | 'handles'>>

interface Known {
  /** The lead that is changed; none for a new one. */
  recordId?: string | undefined
  /** Leads that are certainly somebody else. */
  others: readonly string[]
}

/** Refuses to put somebody on record, or to give a lead what tells who somebody is, where another lead is that person. */
export function requireOnce(store: Store, workspaceId: string, person: Person, { recordId, others }: Known) {
  const { email, handles = [] } = person
  const leads = rowsOf(store, workspaceId, 'lead').map(row => ({ id: row.id, ...documentOf<SalesLead>(row) }))
  const present = leads.find(({ id }) => id === recordId)
  const hasAddress = (lead?: Person) => Boolean(email && oneAddress(lead?.email ?? '') === oneAddress(email))
  const sharedHandle = (lead?: Person) =>
    handles.find(one =>
      lead?.handles?.some(held => held.platform === one.platform && isSameHandle(held.handle, one.handle)),
    )
  // A city's schools all write from its domain: told of two, whoever saves the next knows that.
  const isSharedDomain =
    leads.filter(lead => others.includes(lead.id) && hasSameDomain(lead, person)).length > 1
  for (const lead of leads) {
    if (lead === present) continue
    // What the founder gave to two leads holds no other change back.
    const shared =
      (hasAddress(lead) && !hasAddress(present) && email) ||
      (!sharedHandle(present) && sharedHandle(lead)?.handle)
    if (shared)
      throw new Refusal(
        'CONFLICT',
        `${lead.title}, on record already as ${lead.id}, is ${shared}. Add to that lead.`,
      )
    const isAsked = isNamesake(lead, person) || (!isSharedDomain && isOfSameCompany(lead, person))
    if (isAsked && !present && !others.includes(lead.id))
      throw new Refusal(
        'CONFLICT',
        `${[lead.title, lead.company, lead.email].filter(Boolean).join(', ')} is on record already, as ${lead.id}. Add to that lead if it is the same; if it is somebody else, name its id in others.`,
      )
  }
}

const isSaid = (one = '', other = '') =>
  one.trim() !== '' && one.trim().toLowerCase() === other.trim().toLowerCase()

/**
 * A lead may have its company's name, and the person's beside it, or the person's, and the company's beside that. With or
 * without “GmbH”, a company has one domain.
 */
const isNamesake = (lead: Person, other: Person) =>
  isSaid(lead.title, other.title) ||
  isSaid(lead.company, other.title) ||
  (isSaid(lead.contactName, other.contactName) &&
    (isSaid(lead.company, other.company) || hasSameDomain(lead, other)))

const isOfSameCompany = (lead: Person, other: Person) => hasSameDomain(lead, other) && hasOwnDomain(lead)

const domainFor = ({ email = '' }: Person) => domainOf(email)
const hasSameDomain = (one: Person, other: Person) => isSaid(domainFor(one), domainFor(other))

/** As domains write it. */
const withoutUmlauts = (name: string) =>
  name.toLowerCase().replace(/[äöüß]/g, letter => ({ ä: 'ae', ö: 'oe', ü: 'ue', ß: 'ss' })[letter]!)

const longWords = (text: string) =>
  withoutUmlauts(text)
    .split(/[^\p{L}]+/u)
    .filter(word => word.length > 3)

/**
 * A company's own holds a word of its name, or the beginning of one, as “waldorf-hl” does for a “Waldorfschule”; that of a
 * mail provider is shared by strangers.
 */
const hasOwnDomain = (lead: Person) =>
  longWords(`${lead.title} ${lead.company}`).some(
    word => domainFor(lead).includes(word) || longWords(domainFor(lead)).some(part => word.startsWith(part)),
  )
