import type { ConversationRow } from '../../conversations/conversation.ts'
import type { Store } from '../../store/store.ts'
import type { TurnSource } from '../records.ts'

/** A piece of text for the agent, and where it is from. */
export interface Given {
  text: string
  sources: TurnSource[]
}

/** Reads what a turn should know; none where there is nothing to tell. */
export type GivenSource = (store: Store, conversation: ConversationRow) => Given | null

export interface Instructions {
  /** Raised by a change of wording that changes behaviour; every turn's receipt names it. */
  version: number
  text: string
}
