import type { SalesActivity } from '@quorvane/api-server'
import { expect, test } from 'vitest'
import { joinActivities } from './join-activities.ts'

const at = '2026-03-02T12:00:00Z'
const draft = (id: string, text: string, more = {}): SalesActivity => ({
  id,
  kind: 'draft',
  subject: 'Berths',
  text,
  at,
  ...more,
})
const sent = (id: string, text: string): SalesActivity => ({ ...draft(id, text), kind: 'sent' })
const saved = draft('d', 'Hello')

test.each<[string, mine: SalesActivity[], from: SalesActivity[], newer: SalesActivity[], string[]]>([
  [
    'words typed while the saved ones went out become the next message',
    [draft('d', 'Hello!')],
    [saved],
    [sent('d', 'Hello')],
    ['sent: Hello', 'draft: Hello!'],
  ],
  ['words that went out are no message again', [draft('d', 'A')], [saved], [sent('d', 'A')], ['sent: A']],
  [
    'the founder’s message takes the place of one that an agent wrote meanwhile',
    [draft('mine', 'Hello!')],
    [],
    [draft('agent', 'Dear Ada')],
    ['draft: Hello!'],
  ],
  [
    'and of one that replaced what they were changing',
    [draft('d', 'Hello!')],
    [saved],
    [draft('agent', 'Dear Ada')],
    ['draft: Hello!'],
  ],
  [
    'an agent’s message takes the place of one that the founder hasn’t begun',
    [draft('mine', '', { subject: '' })],
    [],
    [draft('agent', 'Dear Ada')],
    ['draft: Dear Ada'],
  ],
  [
    'what may be going out stays beside the founder’s words',
    [draft('mine', 'Hello!')],
    [],
    [draft('agent', 'Dear Ada', { sendingSince: at })],
    ['draft: Dear Ada', 'draft: Hello!'],
  ],
  ['an emptied message stays empty', [draft('d', '')], [saved], [saved], ['draft: ']],
])('%s', (_what, mine, from, newer, joined) => {
  expect(joinActivities(mine, from, newer).map(({ kind, text }) => `${kind}: ${text}`)).toEqual(joined)
})
