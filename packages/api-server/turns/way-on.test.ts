import { expect, it } from 'vitest'
import { automationRoom } from '../automations/room.ts'
import { initiativeRoom } from '../initiatives/rooms.ts'
import { observationRoom } from '../observations/room.ts'
import { productionRoom } from '../productions/room.ts'
import { withWayOn } from './way-on.ts'

it.each([
  [initiativeRoom, 'Signed out. Send a message to go on.', /Choose another model, then send/],
  [automationRoom, 'Signed out. Send a message to go on.', /under Automations/],
  [observationRoom, 'Signed out. Press “Check now” to try again.', /under “Edit”, then press “Check now”/],
  [productionRoom, 'Signed out. Resume the production to go on.', /^Signed out\.$/],
])('names what the founder can do in the room (%#)', (room, again, withOtherModel) => {
  const end = { status: 'Failed', error: 'Signed out.' } as const
  expect(withWayOn(room, end)).toBe(again)
  expect(withWayOn(room, { ...end, needsOtherModel: true })).toMatch(withOtherModel)
})
