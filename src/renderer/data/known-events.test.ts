import { expect, it, vi } from 'vitest'
import { missionEvent } from '../testing/records.ts'
import { readTalk } from './known-events.ts'

const call = (id: string, title = 'Begun') => missionEvent({ id, title, type: 'tool_call' })
const thought = (id: string) => missionEvent({ id, title: 'Begun', type: 'thinking' })
const at = '2026-01-01T00:00:00.000Z'

it.each([
  { what: 'nothing new', known: [call('a')], news: [], whole: [call('a')], reads: 1 },
  { what: 'a new one', known: [call('a')], news: [call('b')], whole: [call('a'), call('b')], reads: 1 },
  {
    what: 'one that ended, in its place',
    known: [call('a'), call('b')],
    news: [call('a', 'Done')],
    whole: [call('a', 'Done'), call('b')],
    reads: 1,
  },
  {
    what: 'thoughts of a turn that ended',
    known: [thought('t'), call('a')],
    news: [call('b')],
    whole: [call('a'), call('b')],
    reads: 1,
  },
  {
    what: 'an old thought that went as a new one came',
    known: [thought('t')],
    news: [thought('u')],
    whole: [thought('u')],
    reads: 1,
  },
  { what: 'what does not add up', known: [call('a')], news: [], whole: [call('x'), call('y')], reads: 2 },
])('shows all events after $what', async ({ known, news, whole, reads }) => {
  const ask = vi.fn(async (knownUntil?: string) =>
    knownUntil ? { updatedAt: at, events: news, eventCount: whole.length } : { updatedAt: at, events: whole },
  )
  expect(await readTalk({ updatedAt: at, events: known }, ask)).toEqual({ updatedAt: at, events: whole })
  expect(ask).toHaveBeenCalledTimes(reads)
})
