import { expect, it, vi } from 'vitest'
import { missionEvent, missionMessage } from '../testing/records.ts'
import { readTalk } from './known-talk.ts'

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
  const said = { updatedAt: at, messages: [] }
  const ask = vi.fn(async (knownUntil?: string) =>
    knownUntil
      ? { ...said, events: news, eventCount: whole.length, messageCount: 0 }
      : { ...said, events: whole },
  )
  expect(await readTalk({ ...said, events: known }, ask)).toEqual({ ...said, events: whole })
  expect(ask).toHaveBeenCalledTimes(reads)
})

const words = (id: string, more: object = {}) => missionMessage({ id, content: 'Begun', ...more })
const unsent = words('pending-1', { pending: true })

it.each([
  { what: 'nothing new', known: [words('a')], news: [], whole: [words('a')], reads: 1 },
  {
    what: 'a reply that was written further',
    known: [words('a'), words('b')],
    news: [words('a', { content: 'Done' })],
    whole: [words('a', { content: 'Done' }), words('b')],
    reads: 1,
  },
  {
    what: 'the founder’s own words, which the server has now',
    known: [words('a'), unsent],
    news: [words('b')],
    whole: [words('a'), words('b')],
    reads: 1,
  },
  { what: 'words that wait again', known: [words('a'), words('b')], news: [], whole: [words('a')], reads: 2 },
])('shows all messages after $what', async ({ known, news, whole, reads }) => {
  const done = { updatedAt: at, events: [] }
  const ask = vi.fn(async (knownUntil?: string) =>
    knownUntil
      ? { ...done, messages: news, messageCount: whole.length, eventCount: 0 }
      : { ...done, messages: whole },
  )
  expect(await readTalk({ ...done, messages: known }, ask)).toEqual({ ...done, messages: whole })
  expect(ask).toHaveBeenCalledTimes(reads)
})
