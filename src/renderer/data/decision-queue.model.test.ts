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

it('lays task trees under the canonical plan', () => {
  const bundle = (trees: object[]) =>
    item('approve_initiative_plan', {
      ...PLAN,
      plans: [{ role: 'canonical', artifactId: 'a1' }],
      trees,
    }).planBundle?.plans.slice(1)
  expect(bundle([{ rootId: 't1', title: 'One' }, { rootId: 't2' }])).toMatchObject([
    {
      artifactId: 't1',
      title: 'One',
      role: 'subplan',
      parentArtifactId: 'a1',
      lane: 'tasks 1',
      briefStamp: 'b7',
    },
    { artifactId: 't2', lane: 'tasks 2' },
  ])
  expect(bundle([{}])).toMatchObject([{ lane: 'tasks' }])
  expect(item('approve_initiative_plan', { plans: [] }).planBundle).toBeUndefined()
})

it('blocks a business operation that is unreadable', () => {
  const blocked = item('execute_workspace_mcp', { preparation: {} })
  expect(blocked).toMatchObject({
    title: 'Business operation',
    blockedBy: 'Business operation execution is paused or this proposal is unavailable.',
  })
  expect(blocked).not.toHaveProperty('operation')
  expect(item('send_reply', {}, { executionEnabled: false }).blockedBy).toBeNull()
})

it('gives each type what its card needs', () => {
  const request = { studioProjectId: 'p/1', studioSceneId: 's 2' }
  expect(item('generate_media', { request }).reviewPath).toBe('/video/p%2F1?scene=s%202&generation=action-1')
  expect(item('generate_media', {}).reviewPath).toBe('/assets?generation=action-1')
  expect(item('start_build', { workItemId: 'w' }).buildProposal).toMatchObject({
    workItemId: 'w',
    outcome: '',
  })
  expect(item('start_build', {}).buildProposal).toBeUndefined()
  expect(item('update_operating_document', { slug: 's', title: 'T' }).ruleChange).toMatchObject({
    scope: 'workspace',
    archive: false,
    before: '',
  })
  expect(item('change_initiative_plan', { edits: [] }).planChange).toEqual({
    summary: '',
    initiativeTitle: 'Win back lapsed customers',
    edits: [],
    titles: {},
  })
})
