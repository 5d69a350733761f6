import { displayCase } from '../../lib/display-case.ts'

type Fields = Record<string, unknown>

const NEVER_TYPED = new Set(['revision', 'version', 'id'])
/** The field that says most about an entry of a list. */
const WORDS = ['text', 'title', 'label', 'name', 'prompt', 'value']

const labelOf = (field: string) => {
  const said = displayCase(field.replace(/Ids?$/, ''))
  return said.charAt(0).toUpperCase() + said.slice(1)
}

function words(value: unknown, nameOf: (id: string) => string | undefined): string {
  if (value === null || value === undefined || value === '') return '–'
  if (typeof value === 'string') return nameOf(value) ?? value
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (typeof value !== 'object') return String(value)
  if (Array.isArray(value)) return value.map(one => words(one, nameOf)).join('\n') || '–'
  const fields = value as Fields
  const said = WORDS.find(name => fields[name])
  if (said) return words(fields[said], nameOf)
  return Object.entries(fields)
    .filter(([name]) => !NEVER_TYPED.has(name))
    .map(([name, inner]) => `${labelOf(name)}: ${words(inner, nameOf)}`)
    .join(', ')
}

interface Difference {
  label: string
  mine: unknown
  theirs: unknown
}
const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
const isList = (value: unknown): value is (Fields & { id: string })[] =>
  Array.isArray(value) && value.every(one => isFields(one) && typeof one.id === 'string')

/** Down to the fields that the founder knows from the form, however deep they lie. */
function differences({ label, mine, theirs }: Difference): Difference[] {
  const under = (name: string) => [label, name].filter(Boolean).join(' · ')
  if (JSON.stringify(mine) === JSON.stringify(theirs)) return []
  if (isFields(mine) && isFields(theirs))
    return Object.keys({ ...theirs, ...mine })
      .filter(name => !NEVER_TYPED.has(name))
      .flatMap(name => differences({ label: under(labelOf(name)), mine: mine[name], theirs: theirs[name] }))
  if (!isList(mine) || !isList(theirs)) return [{ label, mine, theirs }]
  const inside = mine.flatMap((one, index) => {
    const other = theirs.find(({ id }) => id === one.id)
    const name = String(other?.title || other?.label || index + 1)
    return other ? differences({ label: under(name), mine: one, theirs: other }) : []
  })
  const ids = (list: typeof mine) => list.map(({ id }) => id).join()
  return ids(mine) === ids(theirs) ? inside : [{ label, mine, theirs }, ...inside]
}

/** Two versions of a record as texts for `RevisionConflict`: only the fields in which they differ. */
export function compared<Document extends object>(
  { mine, theirs }: { mine: Document; theirs: Document },
  nameOf: (id: string) => string | undefined = () => undefined,
) {
  const found = differences({ label: '', mine, theirs })
  const text = (side: 'mine' | 'theirs') =>
    found.map(one => `${one.label}\n${words(one[side], nameOf)}`).join('\n\n')
  return { mine: text('mine'), theirs: text('theirs') }
}
