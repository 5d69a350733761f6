// Everything a turn is given besides the founder's words. What it may read about the company comes from sources: each
// answers a piece of text and says for the receipt where it is from. A domain whose records agents should know adds
// its source here.
import type { ConversationRow } from '../../conversations/conversation.ts'
import { describeHostTools, type HostToolRecord } from '../../host-tools/host-tools.ts'
import type { Store } from '../../store/store.ts'
import { shortened } from '../../text.ts'
import { instructionsFor } from '../instructions/instructions.ts'
import type { TurnSource } from '../records.ts'
import { automationSituation } from './automation-situation.ts'
import { caseSituation } from './case-situation.ts'
import { companyDocuments } from './company-documents.ts'
import { companyProfile } from './company-profile.ts'
import { companySituation } from './company-situation.ts'
import { conversationGoals } from './conversation-goals.ts'
import { historyOf } from './history.ts'
import { initiativeSituation } from './initiative-situation.ts'
import { metricsContext } from './metrics-context.ts'
import { observationSituation } from './observation-situation.ts'
import { operatingDocuments } from './operating-documents.ts'
import { previousRun } from './previous-run.ts'
import { salesContext } from './sales-context.ts'
import { supportNotes } from './support-notes.ts'
import { taskSituation } from './task-situation.ts'

export interface Given {
  text: string
  sources: TurnSource[]
}
export type GivenSource = (store: Store, conversation: ConversationRow) => Given | null

/** Stays the same over many turns. */
const COMPANY: GivenSource[] = [operatingDocuments, companyProfile, companyDocuments]
/** Changes from turn to turn. */
const SITUATION: GivenSource[] = [
  initiativeSituation,
  taskSituation,
  companySituation,
  previousRun,
  automationSituation,
  supportNotes,
  observationSituation,
  caseSituation,
  salesContext,
  metricsContext,
  conversationGoals,
]

/** No single source may leave the agent without room to think. */
const LONGEST = 300_000

export interface GivenToTurn {
  instructions: string
  situation: string
  /** What was said so far, for an agent that doesn't remember it. */
  history: string
  tools: HostToolRecord[]
}

export function givenTo(
  store: Store,
  conversation: ConversationRow,
): GivenToTurn & { sources: TurnSource[] } {
  const role = instructionsFor(conversation.kind)
  const read = (sources: GivenSource[]) =>
    sources.flatMap(source => {
      const given = source(store, conversation)
      return given ? { ...given, text: shortened(given.text, LONGEST) } : []
    })
  const company = read(COMPANY)
  const situation = read(SITUATION)
  const tools = describeHostTools(conversation.kind)
  return {
    instructions: [role.text, ...company.map(given => given.text)].join('\n\n'),
    situation: situation.map(given => given.text).join('\n\n'),
    history: historyOf(store, conversation),
    tools,
    sources: [
      { kind: 'code_prompt', ref: role.ref, includedWhy: 'The role of this agent', state: 'current' },
      ...[...company, ...situation].flatMap(given => given.sources),
      {
        kind: 'tool_catalog',
        ref: `tools:${conversation.kind}`,
        includedWhy: 'Quorvane’s tools for this conversation',
        state: 'current',
        names: tools.map(tool => tool.name),
      },
    ],
  }
}
