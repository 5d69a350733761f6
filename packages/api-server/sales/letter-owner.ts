// Whose letter each one is. Several leads may share an address, a lead may answer from another one, and Gmail puts letters
// to different people into one thread. So a letter is its writer's, by the address that they have alone; else it belongs
// where the letter does that it answers.
import { isSameAddress, oneAddress } from '../integrations/gmail/email-address.ts'
import type { Letter } from '../integrations/gmail/letter.ts'

export interface Correspondent {
  id: string
  /** All that letters went to, and the present one. */
  addresses: readonly string[]
  /** The letters that were sent to them from here. */
  sent: readonly string[]
  /** All letters with them that are on record or on their way. */
  known: readonly string[]
  /** What mail servers said of letters that did not arrive, as far as it is on record. */
  bounces: readonly string[]
  /** When they were written to, the first time first; never for some. */
  sentAt: readonly string[]
}

export interface SortedLetters {
  of(leadId: string): { letter: Letter; isOurs: boolean }[]
  /** From which they wrote last, where it is theirs alone. */
  addressOf(leadId: string): string | null
}

const CONFIRMED_WITHIN_MS = 5 * 60 * 1000

/** Takes the letters in their order, the oldest first. */
export function sortLetters(
  letters: readonly Letter[],
  leads: readonly Correspondent[],
  own: string,
): SortedLetters {
  const behind = new Map<string, Correspondent[]>()
  const leadsAt = (address: string) => behind.get(oneAddress(address)) ?? []
  const learn = (address: string, lead: Correspondent) =>
    behind.set(oneAddress(address), [...leadsAt(address), lead])
  for (const lead of leads)
    for (const address of new Set(lead.addresses.map(oneAddress))) learn(address, lead)

  /** By letter; null for one that is no lead's. */
  const owners = new Map<string, string | null>(
    leads.flatMap(({ id, known }) => known.map(letter => [letter, id])),
  )
  const seen = new Map<string, Letter>()
  const placed = new Map<string, { letter: Letter; isOurs: boolean }[]>()
  /** Whom the founder wrote to, leads or not. */
  const writtenTo = new Set<string>()

  // A colleague can be a lead too, and so can the founder, as when somebody tries this out.
  const isOurs = ({ by, from, to }: Letter) =>
    by === 'us' && !(leadsAt(from.address).length && to.some(one => isSameAddress(one, own)))

  /**
   * Nothing but people answers what a lead was written. Only a help desk also confirms it: what comes at once, before
   * somebody there ever answered, is that.
   */
  function isPersons({ by, through, at, answers }: Letter): boolean {
    if (by !== 'machine') return by !== 'unproven'
    const answered = answers.find(id => owners.get(id))
    if (!through || !answered) return false
    const asked = seen.get(answered)
    const isAtOnce = asked && Date.parse(at) - Date.parse(asked.at) <= CONFIRMED_WITHIN_MS
    return through === 'group' || !isAtOnce || hasAnswered(owners.get(answered)!)
  }
  const hasAnswered = (lead: string) => placed.get(lead)?.some(one => !one.isOurs) ?? false

  function ownerOf(letter: Letter): string | null {
    const { from, writer, to, at, thread, answers } = letter
    if (!isPersons(letter)) return null
    const theirs = (isOurs(letter) ? to : [from.address, writer])
      .flatMap(leadsAt)
      .filter(({ sentAt: [first] }) => first && first < at)
    const before = answers.find(id => owners.has(id)) ?? ''
    const answered = owners.get(before)
    if (theirs.length) return (theirs.find(one => one.id === answered) ?? lastWrittenTo(theirs, at)).id
    if (isOurs(letter)) {
      // Somebody else in the lead's thread may be asked something.
      const writer = seen.get(before)?.from.address
      return (writer && to.some(one => isSameAddress(one, writer)) && answered) || null
    }
    if (answered !== undefined) return answered
    const here = new Set(
      [...seen.values()].flatMap(one => (one.thread === thread && owners.get(one.id)) || []),
    )
    return here.size === 1 ? [...here][0]! : null
  }

  const addresses = new Map<string, string | null>()
  for (const letter of letters) {
    const { id, by, from, to, answers } = letter
    const owner = owners.get(id) ?? ownerOf(letter)
    const lead = leads.find(one => one.id === owner)
    if (lead) placed.set(lead.id, [...(placed.get(lead.id) ?? []), { letter, isOurs: isOurs(letter) }])
    if (lead && by === 'person') {
      const isAnswer = answers.some(one => owners.get(one) === owner)
      // Whoever got letters beside the lead is somebody else.
      const isNew = isAnswer && !leadsAt(from.address).length && !writtenTo.has(oneAddress(from.address))
      if (isNew) learn(from.address, lead)
      const [known, ...others] = leadsAt(from.address)
      const isTheirs = isNew || (known === lead && !others.length)
      addresses.set(lead.id, isTheirs ? from.address : null)
    }
    if (isOurs(letter)) for (const one of to) writtenTo.add(oneAddress(one))
    owners.set(id, owner)
    seen.set(id, letter)
  }
  return {
    of: leadId => placed.get(leadId) ?? [],
    addressOf: leadId => addresses.get(leadId) ?? null,
  }
}

/** By then. */
const lastWrittenTo = (leads: Correspondent[], at: string): Correspondent =>
  leads
    .map(lead => ({ lead, last: lead.sentAt.findLast(one => one < at) ?? '' }))
    .reduce((one, other) => (other.last > one.last ? other : one)).lead
