import { expect, it } from 'vitest'
import { cellSchema, coverageSchema, datasetPageSchema } from './reads.ts'
import { savedQuerySchema } from './saved-queries.ts'

const id = '5f0c5a5e-8f0e-4b5e-9a51-0a3b1c2d3e4f'
const source = {
  workspaceId: id,
  connectionId: id,
  revision: '1',
  kind: 'posthog',
  fingerprint: 'a'.repeat(64),
}
const column = { key: 'n', label: 'Signups', type: 'integer' }
const complete = { state: 'complete', reasons: [] }
const messages = (result: { error?: { issues: { message: string }[] } | undefined }) =>
  result.error?.issues.map(issue => issue.message) ?? []

it.each([
  ['integer', '0012', true],
  ['integer', '90071992547409931', true],
  ['integer', 12, false],
  ['decimal', '-0.25E-3', true],
  ['decimal', '1e5', true],
  ['decimal', '.5', false],
  ['decimal', '1.', false],
  ['decimal', '+1', false],
  ['date', '2024-02-29', true],
  ['date', '2023-02-29', false],
  ['timestamp', '2026-01-01T10:00:00+02:00', true],
  ['timestamp', '2026-01-01T10:00Z', true],
  ['timestamp', '2026-01-01T10:00+02:00', true],
  ['timestamp', '2026-01-01T24:00Z', false],
  ['timestamp', '2026-01-01T10:00:00', false],
  ['local_datetime', '2026-01-01T10:00', true],
  ['local_datetime', '2026-01-01T10:00:00Z', false],
  ['local_datetime', '2026-01-01T10:00:00+02:00', false],
])('a cell of type %s holds %j: %s', (type, value, isSound) => {
  expect(cellSchema.safeParse({ type, value }).success).toBe(isSound)
})

it('says what a partial result leaves out, and nothing of a complete one', () => {
  const fault = ['Partial results must explain their omissions.']
  expect(messages(coverageSchema.safeParse({ state: 'complete', reasons: ['row_limit'] }))).toEqual(fault)
  expect(messages(coverageSchema.safeParse({ state: 'partial', reasons: [] }))).toEqual(fault)
  expect(messages(coverageSchema.safeParse(complete))).toEqual([])
})

const page = {
  queryId: id,
  queryVersionId: id,
  source,
  parameters: { event: 'signed_up', all: true, since: null },
  retrievedAt: '2026-01-01T10:00:00Z',
  columns: [column],
  coverage: complete,
  rowCount: 1,
  expiresAt: '2026-01-01T10:15:00Z',
  rows: [[{ type: 'integer', value: '3' }], [null]],
  pageCoverage: complete,
  offset: 0,
  nextOffset: null,
}
const CELLS = ['Result cells must match their declared columns.']

it.each([
  ['cells of their columns', {}, []],
  ['a row that is too short', { rows: [[]] }, CELLS],
  ['a cell of another type', { rows: [[{ type: 'text', value: '3' }]] }, CELLS],
])('a page with %s', (_, change, faults) => {
  expect(messages(datasetPageSchema.safeParse({ ...page, ...change }))).toEqual(faults)
})

const parameter = { name: 'event', type: 'text', required: true }
const hogql = { kind: 'hogql', statement: 'select 1', parameters: [parameter] }
const saved = {
  schemaVersion: 1,
  title: ' Signups ',
  source,
  query: hogql,
  columns: [column],
  meaning: {
    description: 'Who signed up.',
    timezone: 'Europe/Copenhagen',
    exclusions: [],
    evidenceIds: [],
    provenance: 'founder_stated',
  },
}
const PAIRS = ['Postgres queries read a Postgres connection; HogQL queries read PostHog.']

it.each([
  ['a sound query', {}, []],
  ['another source', { source: { ...source, kind: 'postgres' } }, PAIRS],
  ['a tool server', { source: { ...source, kind: 'mcp' } }, PAIRS],
  [
    'two parameters of one name',
    { query: { ...hogql, parameters: [parameter, parameter] } },
    ['Parameter names must be unique.'],
  ],
  [
    'a choice of nothing',
    { query: { ...hogql, parameters: [{ ...parameter, type: 'enum' }] } },
    ['Enum parameters need explicit options.'],
  ],
  ['two columns of one key', { columns: [column, column] }, ['Output names must be unique.']],
  [
    'an unknown time zone',
    { meaning: { ...saved.meaning, timezone: 'Mars/Base' } },
    ['Use an IANA timezone.'],
  ],
])('a saved query with %s', (_, change, faults) => {
  expect(messages(savedQuerySchema.safeParse({ ...saved, ...change }))).toEqual(faults)
})
