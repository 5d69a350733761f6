import type { CaseEvent, CaseRecord } from '@quorvane/api-server'
import { expect, it } from 'vitest'
import { selectCaseReplyDraft } from './case-reply-draft.ts'
import { currentCheckBack, cxStatusLabel, cxWaitingAge, preferredClosedStatus } from './cases.model.ts'

it.each([
  [{ value: 'IN_PROGRESS' }, 'In progress'],
  [{ value: 'in progress' }, 'In progress'],
  [{ value: 'x', label: 'Waiting on Customer' }, 'Waiting on Customer'],
])('names the status %j', (status, label) => {
  expect(cxStatusLabel(status)).toBe(label)
})

it.each([
  [59, '59m unanswered'],
  [60, '1h unanswered'],
  [1439, '23h unanswered'],
  [1440, '1d unanswered'],
  [-5, '0m unanswered'],
])('says how long a customer waits after %i minutes', (minutes, age) => {
  const now = Date.parse('2026-03-01T00:00:00Z')
  expect(cxWaitingAge(new Date(now - minutes * 60_000).toISOString(), now)).toBe(age)
})

const closed = (value: string, label?: string) => ({ value, category: 'closed', ...(label && { label }) })
it.each([
  [[closed('Closed'), closed('archived')], 'Closed'],
  [[{ value: 'open', category: 'open' }, closed('done')], 'done'],
  [[closed('done'), closed('archived')], undefined],
  [[closed('a', 'Closed'), closed('b', 'Closed')], undefined],
])('chooses among the closed statuses %j', (statuses, value) => {
  expect(preferredClosedStatus(statuses)?.value).toBe(value)
})

let minute = 0
const event = (id: string, kind: string, metadata: CaseEvent['metadata'] = {}): CaseEvent => ({
  id,
  kind,
  body: id,
  authorType: 'founder',
  metadata,
  createdAt: new Date(++minute * 60_000).toISOString(),
})

it('knows what a case waits for, until something else is decided', () => {
  const work = { dueReason: 'check_back', dueAt: 'then', pendingWakeUpId: 'w' } as CaseRecord['work']
  const waits = event('The new lock', 'decision', { kind: 'wait', on: 'fix' })
  expect(currentCheckBack(work, [waits])).toEqual({ on: 'fix', until: 'then', note: 'The new lock' })
  expect(currentCheckBack(work, [waits, event('x', 'decision', { kind: 'reply' })])).toBeNull()
  expect(currentCheckBack({ ...work, pendingWakeUpId: null }, [waits])).toBeNull()
})

it('offers the unsent draft, else what was suggested since the last reply', () => {
  const old = { id: 's1', content: 'Old', createdAt: new Date(1).toISOString() }
  const draft = event('d1', 'draft', { kind: 'send_reply', content: 'Mine' })
  const sent = {
    id: 'a1',
    status: 'Executed' as const,
    payload: {
      toolInput: {
        caseId: 'c1',
        caseTitle: 'Berth',
        customer: 'Ida',
        command: { kind: 'send_reply', content: 'Ahoy' },
        draftEventId: 'd1',
        sourceRevision: 'r1',
      },
    },
  }
  const receipt = event('r1', 'action_receipt', { actionId: 'a1' })
  const later = { id: 's2', content: 'New', createdAt: new Date(++minute * 60_000).toISOString() }
  const choose = (...given: Parameters<typeof selectCaseReplyDraft>) =>
    selectCaseReplyDraft(...given)?.content
  expect(choose([draft], [], [later], 'd1')).toBe('Mine')
  expect(choose([draft, receipt], [sent], [old], 'd1')).toBeUndefined()
  expect(choose([draft, receipt], [sent], [later, old], 'd1')).toBe('New')
})
