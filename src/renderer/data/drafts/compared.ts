import { displayCase } from '../../lib/display-case.ts'

type Fields = Record<string, unknown>

const NEVER_TYPED = new Set(['revision', 'version', 'id'])
/** The field that says most about an entry of a list. */
const WORDS = ['text', 'title', 'label', 'name', 'prompt', 'value']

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
    .map(([name, inner]) => `${displayCase(name)}: ${words(inner, nameOf)}`)
    .join(', ')
}

/** Two versions of a record as texts for `RevisionConflict`: only the fields in which they differ. */
export function compared<Document extends object>(
  { mine, theirs }: { mine: Document; theirs: Document },
  nameOf: (id: string) => string | undefined = () => undefined,
) {
  const [own, other] = [mine, theirs] as [Fields, Fields]
  const names = Object.keys({ ...other, ...own }).filter(
    name => !NEVER_TYPED.has(name) && JSON.stringify(own[name]) !== JSON.stringify(other[name]),
  )
  const text = (fields: Fields) =>
    names
      .map(name => `${displayCase(name.replace(/Ids?$/, ''))}\n${words(fields[name], nameOf)}`)
      .join('\n\n')
  return { mine: text(own), theirs: text(other) }
}
