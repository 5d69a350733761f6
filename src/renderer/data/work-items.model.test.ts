import { expect, it } from 'vitest'
import { workItem } from '../testing/records.ts'
import { safeEvidenceHref, workBlockers } from './work-items.model.ts'

const known = { buildIds: new Set(['b', 'both']), missionIds: new Set(['m', 'both']) }

it.each([
  ['artifact', 'a/b?c', '/artifacts/a%2Fb%3Fc'],
  ['case', 'c', '/operations?case=c'],
  ['session', 'both', '/build/both'],
  ['session', 'm', '/initiatives/m'],
  ['session', 'x', null],
  ['url', 'HTTP://Example.com', 'http://example.com/'],
  ['url', 'https://ada@example.com', null],
  ['url', 'https://:secret@example.com', null],
  ['url', 'javascript:alert(1)', null],
  ['url', 'mailto:ada@example.com', null],
  ['url', 'a bare word', null],
] as const)('links %s evidence %j to %j', (kind, ref, href) =>
  expect(safeEvidenceHref({ kind, ref }, known)).toBe(href),
)

it('names what a task waits for in its own order, and skips what is done or unknown', () => {
  const records = [
    workItem({ id: 'done', status: 'done' }),
    workItem({ id: 'map', title: 'Map' }),
    workItem({ id: 'off', title: '', status: 'cancelled' }),
  ]
  const task = workItem({ dependencyIds: ['off', 'done', 'gone', 'map'] })
  expect(workBlockers(task, records)).toEqual(['Untitled dependency', 'Map'])
})
