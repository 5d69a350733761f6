import type { TurnSource } from '@quorvane/api-server'
import { expect, it } from 'vitest'
import { receiptGroups } from './turn-receipt.ts'

const entry = (kind: string, ref: string, more: Partial<TurnSource> = {}): TurnSource => ({
  kind,
  ref,
  includedWhy: `why ${ref}`,
  state: 'current',
  ...more,
})

it('names each source once, by kind and in a fixed order', () => {
  const groups = receiptGroups({
    entries: [
      entry('weather', 'sunny'),
      entry('repository', 'repository:app@main', { state: 'stale' }),
      entry('operating_skill', 'skill:pricing/notes.md'),
      entry('code_prompt', 'system'),
      entry('operating_skill', 'skill:pricing/table.csv'),
      entry('operating_rule', 'operating:release-checklist@3'),
      entry('tool_catalog', 'tools', { names: ['search', 'save'] }),
    ],
  })
  const text = groups.map(({ heading, lines }) => [
    heading,
    ...lines.map(({ label, stale, names }) => [label, stale && 'stale', names].filter(Boolean).join(' ')),
  ])
  expect(text).toEqual([
    ['Operating rules', 'release checklist'],
    ['Skills', 'pricing'],
    ['Repositories', 'app stale'],
    ['Tools', 'why tools search, save'],
    ['Other', 'why sunny'],
  ])
})
