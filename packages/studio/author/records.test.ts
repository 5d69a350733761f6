import { parseStudioQuestionForm } from '@shared/studio/question-form.ts'
import { expect, test } from 'vitest'
import {
  currentStudioModel,
  isNativeStudioModel,
  NATIVE_MODELS,
  NATIVE_STUDIO_MODEL_DESCRIPTORS,
  resolveStudioEffort,
} from './models.ts'
import { studioQuestionFormText } from './question-form.ts'
import { addTurnTiming, type TimingEvent, turnTiming } from './turn-timing.ts'
import { parseVisualReview, visualReviewJsonSchema } from './visual-review.ts'

const finding = {
  severity: 'advisory',
  dimension: 'hierarchy',
  screenId: null,
  evidence: ' Two primary buttons ',
  repair: 'Keep one',
}
const blocking = { ...finding, severity: 'blocking' }
const constraint = { constraint: 'Works offline', status: 'met', screenId: 'screen-home', evidence: 'Banner' }
const pass = { status: 'pass', summary: 'Good.', findings: [finding] }

test.each<[string, unknown]>([
  ['a pass', { ...pass, constraints: [constraint, { ...constraint, status: 'unclear' }] }],
  ['a need for changes', { ...pass, status: 'needs_changes', findings: [blocking] }],
])('accepts %s', (_, review) => {
  expect(parseVisualReview(review)).toMatchObject({ findings: [{ evidence: 'Two primary buttons' }] })
})

test.each<[string, unknown]>([
  ['no record', [pass]],
  ['an unknown key', { ...pass, score: 3 }],
  ['an unknown key in a finding', { ...pass, findings: [{ ...finding, line: 3 }] }],
  ['a blank summary', { ...pass, summary: ' ' }],
  ['a pass with a blocking finding', { ...pass, findings: [blocking] }],
  ['a need for changes without one', { ...pass, status: 'needs_changes' }],
  ['a pass with an unmet constraint', { ...pass, constraints: [{ ...constraint, status: 'unmet' }] }],
  ['a finding without its screen', { ...pass, findings: [{ ...finding, screenId: undefined }] }],
  ['an unknown dimension', { ...pass, findings: [{ ...finding, dimension: 'beauty' }] }],
  ['9 findings', { ...pass, findings: Array(9).fill(finding) }],
  ['13 constraints', { ...pass, constraints: Array(13).fill(constraint) }],
  ['a long text', { ...pass, summary: 'x'.repeat(601) }],
])('has no use for a review with %s', (_, review) => {
  expect(parseVisualReview(review)).toEqual({
    status: 'review_unavailable',
    summary: 'Visual critic returned an invalid review.',
    findings: [],
  })
})

test('tells the author the shape of a review', () => {
  expect(visualReviewJsonSchema).toMatchObject({
    type: 'object',
    additionalProperties: false,
    required: ['status', 'summary', 'findings'],
    properties: {
      summary: { type: 'string', minLength: 1, maxLength: 600 },
      findings: { maxItems: 8, items: { required: expect.arrayContaining(['screenId']) } },
    },
  })
})

test('writes a question form into the conversation', () => {
  const form = parseStudioQuestionForm({
    title: 'Layout',
    questions: [
      { id: 'density', label: 'Density', kind: 'single', options: ['Compact', 'Roomy'] },
      { id: 'notes', label: 'Notes', kind: 'text', options: [] },
    ],
  })
  expect(studioQuestionFormText(form)).toBe(
    'Questions sent: "Layout"\n- Density (single): Compact | Roomy\n- Notes (text)',
  )
})

test('offers exactly the models that it can run', () => {
  expect(NATIVE_STUDIO_MODEL_DESCRIPTORS.map(({ id }) => id).sort()).toEqual(
    Object.keys(NATIVE_MODELS).sort(),
  )
  expect(isNativeStudioModel('toString')).toBe(false)
})

test.each([
  ['codex:gpt-6-sol', 'codex:gpt-6.2-sol'],
  ['claude-code:claude-opus-5', 'claude-code:claude-opus-5-5'],
  ['claude-opus-5', 'claude-opus-5'],
  ['claude-code:claude-haiku-5-5', 'claude-code:claude-haiku-5-5'],
])('runs %s as %s', (id, current) => {
  expect(currentStudioModel(id)).toBe(current)
})

test.each([
  ['codex:gpt-6.2-sol', undefined, 'xhigh'],
  ['codex:gpt-6.2-sol', 'ultra', 'ultra'],
  ['codex:gpt-6-luna', 'ultra', null],
  ['claude-code:claude-opus-5-5', undefined, 'high'],
  ['claude-code:claude-opus-5-5', 'ultra', null],
  ['deepseek:deepseek-flash', undefined, 'high'],
  ['deepseek:deepseek-flash', 'medium', null],
])('resolves for %s the effort %s to %s', (id, wanted, effort) => {
  const resolve = () => resolveStudioEffort(id, wanted)
  if (effort) expect(resolve()).toBe(effort)
  else expect(resolve).toThrow('Choose a supported reasoning effort for this model.')
})

test('tells where the time of a run went', () => {
  const events: TimingEvent[] = [
    { at: 100, kind: 'assistant', messageId: 'm1' },
    { at: 200, kind: 'assistant', messageId: 'm1' },
    { at: 300, kind: 'tool', name: 'render_workspace' },
    { at: 1000, kind: 'tool', name: 'Edit' },
    { at: 4000, kind: 'tool', name: 'file_change' },
  ]
  const timing = turnTiming(events, 0, 6000)
  expect(timing).toEqual({
    authorMs: 6000,
    apiCalls: 1,
    renders: 1,
    boards: 0,
    headMs: 1000,
    midMs: 3000,
    tailMs: 2000,
  })
  const unnamed: TimingEvent = { at: 5, kind: 'assistant', messageId: null }
  const idle = turnTiming([unnamed, unnamed], 0, 10)
  expect(idle).toMatchObject({ apiCalls: 2, headMs: 10, midMs: 0, tailMs: 0 })
  expect(addTurnTiming(timing, idle)).toMatchObject({ authorMs: 6010, apiCalls: 3, headMs: 1010 })
})
