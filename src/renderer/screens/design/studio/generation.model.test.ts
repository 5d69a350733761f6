/*
 * Checks how stream events become the state shown for a design project's turn. Most cases fold a
 * list of events through reduceGeneration or reduceProjects from an empty start and compare the
 * fields that matter. The shared events all belong to request r1 in project set-a, and cases
 * override an id to bring in a second turn or project. The last group feeds loose values to the
 * guards that decide which stream messages count at all.
 */
import { describe, expect, test } from 'vitest'
import {
  type GenerationEvent,
  generationFailureEvent,
  INITIAL_GENERATION_STATE,
  isWorkspaceLiveEvent,
  isWorkspaceStreamEvent,
  reduceGeneration,
  reduceProjects,
  stateOf,
} from './generation.model.ts'

const of = { requestId: 'r1', projectId: 'set-a' }
const start: GenerationEvent = { ...of, type: 'generation-start' }
const editing: GenerationEvent = { ...of, type: 'workspace-status', phase: 'editing', note: 'Writing' }
const done: GenerationEvent = { ...of, type: 'workspace-done', reviewStatus: 'passed' }
const failed: GenerationEvent = { ...of, type: 'workspace-error', stage: 'preview', message: 'No page' }
const asked: GenerationEvent = { ...of, type: 'workspace-questions' }
/**
 * Folds through reduceGeneration alone, so the step in reduceProjects that lets another request
 * take over after an end plays no part here.
 */
const after = (...events: GenerationEvent[]) => events.reduce(reduceGeneration, INITIAL_GENERATION_STATE)

// toMatchObject compares only the fields listed. In the row with a failure after an end,
// reviewStatus stays 'passed' because ending a turn clears the phase, note and earlier error but
// keeps the last review.
test.each<[string, GenerationEvent[], object]>([
  ['a start', [start], { requestId: 'r1', workspacePhase: 'planning', note: 'Starting workspace run' }],
  ['a turn begun elsewhere', [editing], { requestId: 'r1', workspacePhase: 'editing', note: 'Writing' }],
  [
    'an end',
    [start, editing, done],
    { workspacePhase: null, note: 'Accepted workspace published', reviewStatus: 'passed' },
  ],
  ['questions', [start, editing, asked], { workspacePhase: null, note: null, error: null }],
  ['a failure', [start, failed], { workspacePhase: null, note: null, error: 'preview: No page' }],
  ['a status after a failure', [start, failed, editing], { workspacePhase: 'editing', error: null }],
  ['a failure after an end', [done, failed], { reviewStatus: 'passed', error: 'preview: No page' }],
  ['a new start', [done, start], { reviewStatus: null, workspacePhase: 'planning' }],
])('shows %s', (_, events, expected) => expect(after(...events)).toMatchObject(expected))

test.each<GenerationEvent>([
  { ...editing, requestId: 'r2' } as GenerationEvent,
  { ...done, requestId: 'r2' } as GenerationEvent,
  { ...of, type: 'workspace-accepted' },
])('is unmoved by $type of $requestId', event => {
  const running = after(start)
  // toBe asks for the very same object, not an equal one: reduceProjects compares identity to tell
  // whether anything changed.
  expect(reduceGeneration(running, event)).toBe(running)
})

test('files each turn under its own project, whatever it is called', () => {
  // Every plain object inherits a constructor property, so a bare lookup in an empty map would
  // find a function instead of falling back to the initial state.
  const states = reduceProjects(reduceProjects({}, editing), { ...done, projectId: 'constructor' })
  expect(stateOf(states, 'set-a').workspacePhase).toBe('editing')
  expect(stateOf(states, 'constructor').reviewStatus).toBe('passed')
  expect(stateOf({}, 'constructor')).toBe(INITIAL_GENERATION_STATE)
  expect(stateOf(states, null)).toBe(INITIAL_GENERATION_STATE)
})

test('follows one turn after the other, wherever they begin', () => {
  const next: GenerationEvent = { ...editing, requestId: 'r2' }
  const shown = (...events: GenerationEvent[]) => stateOf(events.reduce(reduceProjects, {}), 'set-a')
  // While r1 still has a phase, a status from r2 is dropped. Once r1 has failed, the same status
  // starts r2 afresh, without r1's error.
  expect(shown(start, next).requestId).toBe('r1')
  expect(shown(start, failed, next)).toMatchObject({
    requestId: 'r2',
    workspacePhase: 'editing',
    error: null,
  })
})

test('says what a wordless failure left', () => {
  expect(after(start, generationFailureEvent('r1', 'set-a', { error: 'workspace_loop_failed' })).error).toBe(
    'workspace_loop_failed: The accepted canvas was left unchanged.',
  )
  expect(generationFailureEvent('r1', 'set-a', {})).toMatchObject({ stage: 'generation' })
})

describe('of the stream', () => {
  // The last two records carry string ids but an unlisted type, then a listed type but a numeric
  // requestId; either is enough to be refused.
  test.each([null, 'text', [], { ...of }, { ...of, type: 'theme-run' }, { ...done, requestId: 1 }])(
    '%j is no turn',
    value => expect(isWorkspaceStreamEvent(value)).toBe(false),
  )
  test.each([
    [{ type: 'workspace-live', projectId: 'set-a', paths: ['a.tsx'] }, true],
    [{ type: 'workspace-live', projectId: 'set-a', paths: [1] }, false],
    [{ type: 'workspace-live', paths: [] }, false],
  ])('%j is a change of files: %s', (value, expected) => expect(isWorkspaceLiveEvent(value)).toBe(expected))
})
