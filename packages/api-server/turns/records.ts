/** One thing that a turn was given; screens group it by `kind`. */
export interface TurnSource {
  kind: string
  ref: string
  includedWhy: string
  /** "stale" marks what has changed or is out of date. */
  state: string
  names?: string[]
  /** As which the turn read it, of what may change meanwhile. */
  revision?: string | null
  /** The last message of a conversation that it held. */
  upTo?: string | undefined
  /** The message there that an answer goes on from. */
  answers?: string | undefined
}

export interface TurnReceipt {
  entries: TurnSource[]
}

export interface HostToolRecord {
  name: string
  description: string
  /** JSON schema of an object. */
  inputSchema: Record<string, unknown>
  readOnly: boolean
}

export interface GivenToTurn {
  instructions: string
  situation: string
  /** What was said so far, for an agent that doesn't remember it. */
  history: string
  tools: HostToolRecord[]
}
