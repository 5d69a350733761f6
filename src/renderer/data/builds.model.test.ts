/*
 * Checks how a Build record is mapped for the screen: the order of its transcript, the events that
 * are dropped and the words given to an empty failure.
 */
import { expect, it } from 'vitest'
import { buildRecord, missionEvent, missionMessage } from '../testing/records.ts'
import { mapBuildDetail } from './builds.model.ts'

it('interleaves a transcript, a message before an event of the same instant', () => {
  const { transcript } = mapBuildDetail(
    buildRecord({
      events: [
        missionEvent({ id: 'note', title: 'Done' }),
        missionEvent({ id: 'thought', type: 'thinking' }),
        missionEvent({ id: 'spawn', type: 'agent_spawn' }),
        missionEvent({ id: 'broken', type: 'error', title: 'Broke' }),
        missionEvent({
          id: 'edit',
          type: 'tool_call',
          toolName: 'claude/Write',
          metadata: { args: { file_path: '/code/shop/a.ts', content: 'x' } },
        }),
      ],
      messages: [missionMessage({ id: 'said', mediaIds: ['m1'] })],
    }),
  )
  // `toMatchObject` ignores extra fields but not extra entries, so this also proves that 'thought'
  // and 'spawn' are gone. The message comes first although the record lists it after the events.
  expect(transcript).toMatchObject([
    { id: 'said', who: 'FOUNDER', ai: false, attachments: ['m1'] },
    { id: 'note', who: 'OPERATOR', ai: true, text: 'Done' },
    { id: 'broken', who: null, text: null, tool: 'Broke' },
    { id: 'edit', tool: 'write a.ts', body: 'x' },
  ])
})

it('names a failure that has no words of its own', () => {
  // A message of just a space counts as having no words.
  const failed = mapBuildDetail(buildRecord({ runFailure: { message: ' ', at: null } }))
  expect(failed.runFailure).toEqual({ message: 'The turn stopped before finishing.', at: null })
})
