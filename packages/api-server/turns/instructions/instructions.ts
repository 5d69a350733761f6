// Who the agent of each room is, what it may decide and how it ends its turn. A change of wording that changes
// behaviour raises the version, which every turn's receipt names.
import type { ConversationKind } from '../../conversations/rooms.ts'
import { automation } from './automation.ts'
import { build } from './build.ts'
import { discussion } from './discussion.ts'
import { initiative } from './initiative.ts'
import { observation } from './observation.ts'
import { sales } from './sales.ts'
import { setup } from './setup.ts'
import { shared } from './shared.ts'

export interface Instructions {
  version: number
  text: string
}

/** A new room's domain writes its own. */
const OF_ROOM: Record<ConversationKind, Instructions> = {
  initiative,
  growth: initiative,
  discussion,
  setup,
  build,
  automation,
  observation,
  sales,
}

export function instructionsFor(kind: ConversationKind) {
  const own = OF_ROOM[kind]
  return { ref: `${kind}@${shared.version}.${own.version}`, text: `${own.text}\n\n${shared.text}` }
}
