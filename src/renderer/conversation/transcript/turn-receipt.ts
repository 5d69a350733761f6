import type { TurnReceipt, TurnSource } from '@quorvane/api-server'

const GROUPS: [kind: string, heading: string][] = [
  ['company_document', 'Company document'],
  ['operating_rule', 'Operating rules'],
  ['operating_skill', 'Skills'],
  ['conversation_goal', 'Goals'],
  ['repository', 'Repositories'],
  ['repository_instructions', 'Repository instructions'],
  ['history', 'History'],
  ['tool_catalog', 'Tools'],
]
const GROUPED = new Set(GROUPS.map(([kind]) => kind))
/** The product's own instructions are no source. */
const UNLISTED = 'code_prompt'

const between = (ref: string, prefix: string, end: string) =>
  (ref.startsWith(prefix) ? ref.slice(prefix.length) : ref).split(end, 1)[0]!

function labelOf({ kind, ref, includedWhy }: TurnSource): string {
  switch (kind) {
    case 'operating_skill':
      return between(ref, 'skill:', '/')
    case 'repository':
      return between(ref, 'repository:', '@')
    case 'operating_rule':
      return between(ref, 'operating:', '@').replaceAll('-', ' ')
    default:
      return includedWhy
  }
}

export interface ReceiptGroup {
  heading: string
  lines: { ref: string; label: string; stale: boolean; names: string | null }[]
}

const line = (entry: TurnSource) => ({
  ref: entry.ref,
  label: labelOf(entry),
  stale: entry.state === 'stale',
  names: entry.names?.join(', ') || null,
})

/** A skill has one entry a file, and is named once. */
const firstOfEach = (lines: ReceiptGroup['lines']) =>
  lines.filter(({ label }, index) => lines.findIndex(one => one.label === label) === index)

/** What a turn was given, by kind and in a fixed order. */
export function receiptGroups({ entries }: TurnReceipt): ReceiptGroup[] {
  const groups = GROUPS.map(([kind, heading]) => {
    const lines = entries.filter(entry => entry.kind === kind).map(line)
    return { heading, lines: kind === 'operating_skill' ? firstOfEach(lines) : lines }
  })
  const others = entries
    .filter(({ kind }) => !GROUPED.has(kind) && kind !== UNLISTED)
    .map(({ ref, includedWhy }) => ({ ref, label: includedWhy, stale: false, names: null }))
  return [...groups, { heading: 'Other', lines: others }].filter(({ lines }) => lines.length > 0)
}
