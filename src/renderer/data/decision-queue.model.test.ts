import { expect, it } from 'vitest'
import { actionRecord } from '../testing/records.ts'
import { mapQueueItem } from './decision-queue.model.ts'

const item = (type: string, payload: object | null, own = {}) =>
  mapQueueItem(actionRecord({ type, payload: payload as never, ...own }))

const PLAN = { initiativeTitle: 'Win back', briefStamp: 'b7', contract: { target: '200' } }

it.each<[type: string, payload: object | null, detail: string]>([
  [
    'generate_media',
    { quote: { estimatedCostCents: 123456 } },
    'Review prompt, references and $1,234.56 estimated fal charge.',
  ],
  ['generate_media', null, 'Review prompt, references and the estimated fal charge.'],
  ['change_initiative_plan', { edits: [{}], summary: 'Later' }, '1 task change · Later'],
  ['change_initiative_plan', {}, '0 task changes · '],
  [
    'approve_initiative_plan',
    { ...PLAN, plans: [{ role: 'canonical' }], trees: [{}, {}] },
    '1 canonical plan · 0 child sub-plans · 2 task trees · b7',
  ],
  [
    'approve_initiative_plan',
    { plans: [] },
    'No canonical plan · 0 child sub-plans · 0 task trees · unstamped',
  ],
  ['start_build', { reason: 'x' }, ''],
  ['send_reply', { reason: 'They asked twice' }, 'They asked twice'],
  ['__proto__', { actionPreview: { summary: 'Preview' } }, 'Preview'],
])('describes %s with %j', (type, payload, detail) => {
  expect(item(type, payload).detail).toBe(detail)
})

it('labels risks, an unknown one as high', () => {
  const risk = (name: string) => {
    const { kind, riskLabel } = item('send_reply', {}, { risk: name })
    return [kind, riskLabel]
  }
  expect(risk('Authorize')).toEqual(['permission', 'MED'])
  expect(risk('Read')).toEqual(['proposal', 'LOW'])
  expect(risk('constructor')).toEqual(['proposal', 'HIGH'])
})

it('blocks a business operation that is unreadable', () => {
  const blocked = item('execute_workspace_mcp', { preparation: {} })
  expect(blocked).toMatchObject({
    title: 'Business operation',
    blockedBy: 'Business operation execution is paused or this proposal is unavailable.',
  })
  expect(blocked.action.type).toBe('unknown')
  expect(item('send_reply', {}, { executionEnabled: false }).blockedBy).toBeNull()
})

it('trusts a payload that is what its type wants, and shows any other as it is', () => {
  const brief = {
    workItemId: 'w',
    title: 'Letters',
    description: '',
    outcome: '',
    acceptanceCriteria: '',
    workingDirectory: null,
  }
  expect(item('start_build', brief).action).toEqual({ type: 'start_build', payload: brief })
  const { title: _, ...partial } = brief
  expect(item('start_build', partial).action).toEqual({ type: 'unknown', payload: partial })
  expect(item('new_kind', brief)).toMatchObject({ type: 'new_kind', action: { type: 'unknown' } })
  expect(item('unknown', null).action).toEqual({ type: 'unknown', payload: {} })
})
