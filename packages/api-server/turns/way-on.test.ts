import { expect, it } from 'vitest'
import type { ConversationRow } from '../conversations/conversation.ts'
import { openRooms } from '../conversations/room.ts'
import { ROOMS } from '../rooms.ts'
import type { Store } from '../store/store.ts'
import { withWayOn } from './way-on.ts'

openRooms(ROOMS)

it.each([
  ['initiative', false, 'Signed out. Send a message to go on.', /Choose another model, then send/],
  ['automation', false, 'Signed out. Send a message to go on.', /under Automations/],
  [
    'observation',
    true,
    'Signed out. Press “Check now” to try again.',
    /under “Edit”, then press “Check now”/,
  ],
  ['production', false, 'Signed out. Resume the production to go on.', /^Signed out\.$/],
] as const)('names what the founder can do in the room of %s', (kind, isFound, again, withOtherModel) => {
  const end = { status: 'Failed', error: 'Signed out.' } as const
  const store = { get: () => (isFound ? {} : undefined) } as unknown as Store
  const conversation = { id: 'talk', kind } as ConversationRow
  expect(withWayOn(store, conversation, end)).toBe(again)
  expect(withWayOn(store, conversation, { ...end, needsOtherModel: true })).toMatch(withOtherModel)
})
