import { actionTitle } from '@quorvane/operating-contracts'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  ledgerAction,
  missionEvent,
  missionLink,
  missionMessage,
  missionRecord,
  missionSummary,
  runPrompt,
} from '../testing/records.ts'
import { artifactKind, initiativeDesignJobs } from './initiative-links.model.ts'
import { mapMissionDetail } from './initiative-room.model.ts'
import { mapBoardMission, stageToBoard } from './initiatives.model.ts'
import { mapRunPrompt } from './run-prompt.model.ts'
import { age } from './times.ts'

const NOON = Date.parse('2026-03-02T12:00:00.000Z')
const minutesLater = (minutes: number) => new Date(NOON + minutes * 60_000).toISOString()
const run = (status: string, more = {}) =>
  ({
    id: 'run-1',
    status,
    errorMessage: null,
    finishedAt: null,
    capabilities: { model: null },
    ...more,
  }) as never
const options = (own: object) => ({ ...missionRecord().engineOptions, ...own })

beforeEach(() => {
  vi.useFakeTimers({ now: NOON + 4 * 3_600_000 })
})
afterEach(() => {
  vi.useRealTimers()
})

it.each([
  [-1, 'now'],
  [0.9, 'now'],
  [59, '59m'],
  [60, '1h'],
  [23 * 60 + 59, '23h'],
  [24 * 60, '1d'],
])('an age of %s minutes reads %s', (minutes, text) => {
  expect(age(NOON, NOON + minutes * 60_000)).toBe(text)
})

it('shows every stage, words of a newer server included, on the board', () => {
  expect(
    ['Proposed', 'Verifying', 'RollingOut', 'Resolved', 'constructor', '__proto__'].map(stageToBoard),
  ).toEqual(['Plan', 'Execute', 'Release', 'Observe', 'Observe', 'Observe'])
})

it('says on its card what an initiative is doing', () => {
  expect(mapBoardMission(missionSummary())).toMatchObject({
    activity: '4h ago',
    working: false,
    closed: false,
  })
  expect(mapBoardMission(missionSummary({ runningBuilds: 1 })).activity).toBe('Working')
  expect(mapBoardMission(missionSummary({ updatedAt: minutesLater(241) })).activity).toBe('Just now')
  const untitled = missionSummary({ title: null, objective: 'o'.repeat(90), stage: 'Abandoned' })
  expect(mapBoardMission(untitled)).toMatchObject({ title: 'o'.repeat(80), closed: true, stage: 'Observe' })
})

it('orders a room by time, an event before a message of the same instant', () => {
  const { graph } = mapMissionDetail(
    missionRecord({
      events: [
        missionEvent({ id: 'late', type: 'verdict', createdAt: minutesLater(9) }),
        missionEvent({ id: 'same', type: 'constructor', createdAt: minutesLater(3) }),
      ],
      messages: [
        missionMessage({ id: 'edited', createdAt: minutesLater(1), updatedAt: minutesLater(60) }),
        missionMessage({
          id: 'reply',
          role: 'Agent',
          createdAt: minutesLater(0),
          updatedAt: minutesLater(3),
        }),
        missionMessage({ id: 'system', userId: null, createdAt: minutesLater(5) }),
      ],
    }),
  )
  expect(graph.map(row => [row.id, row.kind, row.label])).toEqual([
    ['edited', 'MSG', 'FOUNDER'],
    ['same', 'STATUS', null],
    ['reply', 'MSG', 'OPERATOR'],
    ['system', 'MSG', 'SYSTEM'],
    ['late', 'DECISION', null],
  ])
})

it('shows thinking only while a turn runs', () => {
  const rows = (status: string) =>
    mapMissionDetail(missionRecord({ run: run(status), events: [missionEvent({ type: 'thinking' })] })).graph
  expect([rows('Running'), rows('Queued'), rows('AwaitingInput')].map(found => found.length)).toEqual([
    1, 0, 0,
  ])
})

it('anchors the records that events report', () => {
  const report = (resourceType: string, metadata = {}) =>
    missionEvent({ resourceType, resourceId: 'r1', metadata })
  const { graph } = mapMissionDetail(
    missionRecord({
      events: [
        report('artifact', { result: { versionId: 'v2' } }),
        report('artifact'),
        report('build'),
        report('closing_review'),
        report('observation'),
        missionEvent({ type: 'tool_call', toolName: 'codex/shell', metadata: { args: { command: 'ls' } } }),
      ],
    }),
  )
  expect(graph).toMatchObject([
    { href: '/artifacts/r1?v=v2' },
    { href: '/artifacts/r1' },
    { buildId: 'r1' },
    { reviewId: 'r1' },
    { setupRef: { kind: 'observation', id: 'r1' } },
    { kind: 'EVIDENCE', title: '$ ls', tool: { name: 'codex/shell' } },
  ])
})

it('says when a room waits for the founder', () => {
  const designing = missionLink({ kind: 'design_request', metadata: { status: 'cancelled' } })
  const waits = (own: object) => mapMissionDetail(missionRecord(own)).awaitingFounder
  expect(waits({ run: run('AwaitingInput') })).toBe(true)
  expect(waits({ run: run('AwaitingInput'), links: [designing] })).toBe(false)
  expect(waits({ run: run('AwaitingInput'), links: [designing], pendingPrompts: [runPrompt()] })).toBe(true)
  expect(waits({ run: run('AwaitingInput'), stage: 'Abandoned' })).toBe(false)
})

it('reads the state of a room from its turn, contract and options', () => {
  const detail = mapMissionDetail(
    missionRecord({
      stage: 'Verifying',
      run: run('Failed', { errorMessage: ' ', capabilities: { model: 'gpt-6.2-sol' } }),
      contract: { target: '200 orders', closeCondition: null },
      closingReview: { artifactId: 'a', summary: '', answers: [], founderSteps: [] },
      engineOptions: options({ workingDirectory: '/code', effort: 'high' }),
    }),
  )
  expect(detail).toMatchObject({
    latestFailure: { message: 'The turn stopped before finishing.', at: null },
    author: { engine: 'codex', model: 'gpt-6.2-sol', effort: 'high' },
    next: 'Contract target: 200 orders',
    activity: 'run failed · 4h',
    closingReview: { releasable: true },
    workingDirectory: '/code',
  })
  const fresh = mapMissionDetail(missionRecord())
  expect([fresh.author, fresh.next, fresh.activity]).toEqual([
    undefined,
    'Continue planning; create the full plan when ready',
    'updated 4h',
  ])
})

it('links a plan approval to its review only while it waits', () => {
  const record = missionRecord({
    title: null,
    decisions: [
      ledgerAction(),
      ledgerAction({ status: 'Rejected', decidedAt: minutesLater(5), rejectionReason: 'Too broad' }),
    ],
  })
  expect(mapMissionDetail(record).decisions).toMatchObject([
    {
      title: 'Review Initiative Plan — Untitled',
      pending: true,
      href: '/initiatives/mission-1/plan/action-1',
      at: minutesLater(0),
    },
    { pending: false, href: null, at: minutesLater(5), reason: 'Too broad' },
  ])
})

it.each<[type: string, payload: object | null, title: string]>([
  ['execute_workspace_mcp', { preparationId: 'x' }, 'Business operation'],
  ['start_build', null, 'Build — Untitled'],
  [
    'publish_social_post',
    { intent: { destinations: [{ platform: 'x' }, { platform: 'x' }, { platform: 'linkedin' }, null] } },
    'Post to X, LinkedIn',
  ],
  ['publish_social_post', {}, 'Post to social'],
  ['publish_social_post', { intent: { destinations: [{ platform: 'constructor' }] } }, 'Post to constructor'],
  ['run_ad', { intent: { op: 'budget' }, labels: { platform: 'tiktok' } }, 'Change an ad’s budget on TikTok'],
  ['run_ad', { intent: { op: 'toString' } }, 'Ad'],
  ['generate_media', { request: { title: 'Spring' } }, 'Review video — Spring'],
  ['update_operating_document', { slug: 'refunds' }, 'Review rule change — refunds'],
  ['change_initiative_plan', {}, 'Review plan change — Its title'],
  ['approve_initiative_plan', { initiativeTitle: 'Named' }, 'Review Initiative Plan — Named'],
  ['new_kind', { actionPreview: { summary: 'Do it' }, description: 'x' }, 'Do it'],
  ['new_kind', { contract: { target: '5 %' } }, 'Approve outcome contract — 5 %'],
  ['new_kind', { toolName: 'mcp__linear__create_issue' }, 'create issue'],
  ['send_reply', {}, 'send reply'],
])('names an action of type %s with %j', (type, payload, title) => {
  expect(actionTitle(type, payload as never, 'Its title')).toBe(title)
})

it('says what a prompt asks', () => {
  const ask = (toolName: string, input: object, kind: 'question' | 'permission' = 'permission') =>
    mapRunPrompt(runPrompt({ toolName, kind, request: { input: { ...input } } }))
  expect(ask('Bash', { command: 'ls', description: 'List' })).toMatchObject({ summary: 'ls', detail: 'List' })
  expect(ask('Edit', { new_string: 'x'.repeat(5000) }).detail).toHaveLength(2000)
  expect(ask('Write', { file_path: 'a', content: '' })).toMatchObject({ summary: 'a', detail: null })
  expect(ask('Fetch', { a: 1 })).toMatchObject({ summary: 'Fetch', detail: '{\n  "a": 1\n}' })
  expect(ask('Ask', { questions: [{ question: '' }, null] }, 'question')).toMatchObject({
    summary: 'Claude has a question',
    questions: [],
  })
  expect(
    ask('Ask', { questions: [{ question: 'Which?', options: [{ label: 'A' }] }] }, 'question'),
  ).toMatchObject({
    summary: 'Which?',
    questions: [
      { question: 'Which?', header: null, multiSelect: false, options: [{ label: 'A', description: null }] },
    ],
  })
})

it('reads designs and artifact kinds from the links of an initiative', () => {
  const links = [
    missionLink({
      ref: 'new',
      kind: 'design_request',
      metadata: { result: { projectId: 'p', checkpoint: 3 } },
    }),
    missionLink({ ref: 'plan' }),
    missionLink({ ref: 'old', kind: 'design_request', metadata: { status: 'approved', projectId: 'p' } }),
  ]
  expect(initiativeDesignJobs(links)).toMatchObject([
    { jobId: 'new', title: 'Initiative design', status: 'queued', projectId: 'p', checkpoint: 3 },
    { jobId: 'old', status: 'approved', projectId: 'p', checkpoint: null },
  ])
  const kinds = (['sales_record', 'plan_draft', 'plan', 'build'] as const).map(kind =>
    artifactKind(missionLink({ kind })),
  )
  expect([...kinds, artifactKind(undefined)]).toEqual(['SALES', 'DRAFT', 'PLAN', 'artifact', 'artifact'])
})
