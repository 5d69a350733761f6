import { automationRoom } from './automations/room.ts'
import { buildRoom } from './builds/room.ts'
import type { Room } from './conversations/room.ts'
import { discussionRoom } from './discussions/room.ts'
import { growthRoom, initiativeRoom } from './initiatives/rooms.ts'
import { observationRoom } from './observations/room.ts'
import { productionRoom } from './productions/room.ts'
import { salesRoom } from './sales/room.ts'
import { setupRoom } from './workspaces/setup-room.ts'

export const ROOMS: Room[] = [
  initiativeRoom,
  growthRoom,
  setupRoom,
  discussionRoom,
  buildRoom,
  automationRoom,
  observationRoom,
  salesRoom,
  productionRoom,
]
