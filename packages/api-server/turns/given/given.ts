// Everything a turn is given besides the founder's words. What it may read about the company comes from sources: each
// answers a piece of text and says for the receipt where it is from. What one kind of room needs stands in its own
// definition; what every agent should know is listed here.
import { timezoneOf } from '../../account/clock.ts'
import type { ConversationRow } from '../../conversations/conversation.ts'
import { roomOf } from '../../conversations/room.ts'
import { describeHostTools } from '../../host-tools/host-tools.ts'
import type { Store } from '../../store/store.ts'
import { localTime, shortened, wellFormed } from '../../text.ts'
import type { GivenToTurn, TurnSource } from '../records.ts'
import { companyDocuments } from './company-documents.ts'
import { companyProfile } from './company-profile.ts'
import { conversationGoals } from './conversation-goals.ts'
import type { GivenSource } from './given-source.ts'
import { historyOf } from './history.ts'
import { operatingDocuments } from './operating-documents.ts'
import { shared } from './shared-instructions.ts'

/** Stays the same over many turns. */
const COMPANY: GivenSource[] = [operatingDocuments, companyProfile, companyDocuments]

/** Founders say “tomorrow at nine” and “in two hours”; no agent tool tells whose nine, nor what time it is. */
const theTime: GivenSource = (store, { workspace_id }) => {
  const timezone = timezoneOf(store, workspace_id)
  return { text: `It is ${localTime(store.now().toISOString(), timezone)} (${timezone}).`, sources: [] }
}

/** No single source may leave the agent without room to think. */
const LONGEST = 300_000

export function givenTo(
  store: Store,
  conversation: ConversationRow,
): GivenToTurn & { sources: TurnSource[] } {
  const { kind, instructions, situation: own } = roomOf(conversation.kind)
  const read = (sources: GivenSource[]) =>
    sources.flatMap(source => {
      const given = source(store, conversation)
      return given ? { ...given, text: shortened(given.text, LONGEST) } : []
    })
  const company = read(COMPANY)
  const situation = read([theTime, ...own, conversationGoals])
  const tools = describeHostTools(kind)
  return wellFormed({
    instructions: [instructions.text, shared.text, ...company.map(given => given.text)].join('\n\n'),
    situation: situation.map(given => given.text).join('\n\n'),
    history: historyOf(store, conversation),
    tools,
    sources: [
      {
        kind: 'code_prompt',
        ref: `${kind}@${shared.version}.${instructions.version}`,
        includedWhy: 'The role of this agent',
        state: 'current',
      },
      ...[...company, ...situation].flatMap(given => given.sources),
      {
        kind: 'tool_catalog',
        ref: `tools:${kind}`,
        includedWhy: 'Quorvane’s tools for this conversation',
        state: 'current',
        names: tools.map(tool => tool.name),
      },
    ],
  })
}
