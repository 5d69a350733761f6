// What the parts of one open room share.
import { createContext, useContext } from 'react'
import type { useDecisionQueue } from '../../../data/decisions.data.ts'
import type { MissionDetail } from '../../../data/initiative-room.model.ts'
import type { useMissionActions } from '../../../data/initiatives.data.ts'
import type { useInitiativeCloseout } from '../closing/closeout.data.ts'
import type { Openers } from './overlays.ts'
import type { RoomComposing } from './room-composing.ts'

export interface InRoom extends Openers {
  mission: MissionDetail
  queue: ReturnType<typeof useDecisionQueue>
  actions: ReturnType<typeof useMissionActions>
  closeout: ReturnType<typeof useInitiativeCloseout>
  /** All that waits for the founder here. */
  openAttention(): void
  /** Closes what lies over the room, and puts the cursor where the founder writes. */
  toComposer(): void
}

const RoomContext = createContext<InRoom | null>(null)
export const InRoomProvider = RoomContext.Provider
export const useInRoom = () => useContext(RoomContext)!

/** Changes with every letter that is typed, so only small parts of the room take part in it. */
const ComposingContext = createContext<(RoomComposing & { readError: string | null; reread(): void }) | null>(
  null,
)
export const ComposingProvider = ComposingContext.Provider
export const useComposing = () => useContext(ComposingContext)!
