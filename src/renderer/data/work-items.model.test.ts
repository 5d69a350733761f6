import { expect, it } from 'vitest'
import { safeEvidenceHref } from './work-items.model.ts'

const known = { buildIds: new Set(['b', 'both']), missionIds: new Set(['m', 'both']) }

it.each([
  ['artifact', 'a/b?c', '/artifacts/a%2Fb%3Fc'],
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
