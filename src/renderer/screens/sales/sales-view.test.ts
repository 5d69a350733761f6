import { expect, it, test } from 'vitest'
import { SALES_PIPELINE as pipeline, salesLeadSummary } from '../../testing/records.ts'
import {
  funnelRows,
  goalProgress,
  pct,
  replyRateBy,
  replyTouchCounts,
  scoreboard,
  sentPerDay,
  valueTotals,
} from './sales-figures.ts'
import {
  canMarkNoResponse,
  dueLabel,
  filterLeads,
  type Lead,
  latestReply,
  settleFocus,
  todayOrder,
  todaySections,
} from './sales-view.ts'

const today = '2026-03-02'
const yesterday = '2026-03-01'
const lead = (id: string, own: Partial<Lead> = {}) => salesLeadSummary({ id, title: id, ...own })
const lost = { status: 'lost', lostReasonId: 'not_a_fit' } as const

test('the day begins with replies, then follow-ups, first messages and new finds', () => {
  const leads = [
    lead('find'),
    lead('scored find', { fit: 0 }),
    lead('first', { stageId: 'qualified', dueDate: null }),
    lead('later', { stageId: 'contacted', dueDate: '2026-03-03' }),
    lead('follow-up', { stageId: 'contacted' }),
    lead('overdue', { stageId: 'replied', dueDate: yesterday }),
    lead('unanswered', { stageId: 'replied', unansweredReply: true }),
    lead('won', { stageId: 'won' }),
    lead('lost', lost),
    lead('unknown stage', { stageId: 'gone' }),
  ]
  expect(todayOrder(todaySections(leads, pipeline, today))).toEqual([
    'unanswered',
    'overdue',
    'follow-up',
    'first',
    'scored find',
    'find',
  ])
})

it('shows of a reply whether it was answered, and whether the answer arrived', () => {
  const replied = { lastReply: 'What does it cost?', sentAt: ['2026-01-02T10:00:00Z'] }
  expect(latestReply(lead('a', { ...replied, unansweredReply: true }))).toBe('What does it cost?')
  expect(latestReply(lead('a', replied))).toMatch(/^Answered .*Jan.* · What does it cost\?$/)
  expect(latestReply(lead('a', { ...replied, notDelivered: 'Not sent' }))).toMatch(/^Not sent · What/)
  expect(latestReply(lead('a', { notDelivered: 'Not sent' }))).toBe('Not sent')
  expect(latestReply(lead('a'))).toBeNull()
})

it.each<[string, Partial<Lead>]>([
  ['Lost', lost],
  ['Won', { stageId: 'won', dueDate: yesterday }],
  ['To review', {}],
  ['Ready to send', { stageId: 'qualified' }],
  ['Overdue 2d', { stageId: 'contacted', dueDate: '2026-02-28' }],
  ['Due today', { stageId: 'contacted' }],
  ['In 1d', { stageId: 'replied', dueDate: '2026-03-03' }],
])('says %s', (text, own) => expect(dueLabel(lead('a', own), pipeline, today)?.text).toBe(text))

it.each<[boolean, Partial<Lead>]>([
  [true, { touches: 3 }],
  [false, { touches: 2 }],
  [false, { touches: 3, dueDate: '2026-03-03' }],
  [false, { touches: 3, ...lost }],
])('%s: no response is settled once every message was sent and the wait is over', (can, own) =>
  expect(canMarkNoResponse(lead('a', { stageId: 'contacted', ...own }), pipeline, today)).toBe(can),
)

test('filters keep what has exactly the value', () => {
  const leads = [
    lead('in', { audienceId: 'a', fields: { size: '5' } }),
    lead('number', { audienceId: 'a', fields: { size: 5 } }),
    lead('no audience', { fields: { size: '5' } }),
    lead('archived', { audienceId: 'a', fields: { size: '5' }, archived: true }),
  ]
  const found = filterLeads(leads, { audienceIds: new Set(['a']), fields: { size: '5', other: '' } })
  expect(found.map(({ id }) => id)).toEqual(['in'])
})

test('a focus whose subcategory went is on the whole category; without its category, on all', () => {
  const categories = [{ name: 'Marinas', subcategories: ['Sweden'] }]
  const settled = (category: string) => settleFocus(categories, { category, subcategory: 'Norway' })
  expect(settled('Marinas')).toEqual({ category: 'Marinas', subcategory: '' })
  expect(settled('Hotels')).toEqual({ category: '', subcategory: '' })
})

test('shares go up at the half, and nothing has no share', () => {
  expect([pct(1, 8), pct(1, 3), pct(0, 0)]).toEqual(['13%', '33%', '–'])
})

test('lost leads count where they were lost', () => {
  const leads = [lead('a', { stageId: 'contacted', ...lost }), lead('b', { stageId: 'won' }), lead('c')]
  expect(scoreboard(leads, pipeline, today)).toEqual({
    leads: 3,
    contacted: 2,
    replyRate: '50%',
    won: 1,
    due: 1,
  })
  expect(funnelRows(leads, pipeline)[2]).toMatchObject({ reached: 2, hereNow: 0, lostHere: 1, step: '100%' })
})

test('a follow-up stays one when its first message lies before the days shown', () => {
  const sentAt = [new Date(2026, 2, 1, 12), new Date(2026, 1, 20, 12)].map(time => time.toISOString())
  expect(sentPerDay([lead('a', { sentAt })], today, 2)).toEqual([
    { date: yesterday, first: 0, followUps: 1 },
    { date: today, first: 0, followUps: 0 },
  ])
})

test('replies, amounts and outcomes are summed by what they belong to', () => {
  const leads = [
    lead('a', { stageId: 'contacted', replyTouch: 4, valueCents: 100, outcome: 2, ...lost }),
    lead('b', { stageId: 'replied', valueCents: 200, currency: 'EUR', outcome: 0 }),
    lead('c', { stageId: 'won', valueCents: 300 }),
  ]
  expect(replyTouchCounts(leads, pipeline)).toEqual([0, 0, 0, 1])
  expect(valueTotals(leads, pipeline)).toEqual({
    open: [{ currency: 'EUR', valueCents: 200 }],
    won: [{ currency: 'USD', valueCents: 300 }],
  })
  expect(goalProgress(leads, [])).toEqual({ total: 2, byAudience: [{ label: 'No audience', value: 2 }] })
  expect(replyRateBy(leads, ({ source }) => source.label)).toEqual([
    { label: 'Manual', contacted: 3, replied: 2, rate: '67%' },
  ])
})
