// A proposed change of an approved plan in words. The founder approves exactly what these show.
import type { PayloadOf } from '@quorvane/operating-contracts'

type PlanChange = PayloadOf<'change_initiative_plan'>

const OP_LABEL = { update: 'Change', create: 'Add task', archive: 'Archive' }
const FIELD_LABELS = new Map([
  ['title', 'Title'],
  ['description', 'Requirements'],
  ['outcome', 'Outcome'],
  ['acceptanceCriteria', 'Acceptance criteria'],
  ['dependencyIds', 'Depends on'],
  ['parentId', 'Parent'],
  ['priority', 'Priority'],
  ['capability', 'Capability'],
  ['horizon', 'Horizon'],
  ['owner', 'Owner'],
  ['executor', 'Carried out by'],
])
const EXECUTOR = new Map([
  ['build', 'a Build'],
  ['initiative', 'the Initiative'],
  ['founder', 'you'],
])
const BRIEF = 60

export interface ShownField {
  name: string
  label: string
  /** None for a task that is new. */
  before: string | null
  after: string
}

export interface ShownEdit {
  label: string
  title: string
  fields: ShownField[]
}

/** Short enough to stand in a line. */
export const isBrief = (value: string) => value.length <= BRIEF && !value.includes('\n')

function show(field: string, value: unknown, titles: PlanChange['titles']): string {
  // Whatever else an object answers to, such as "constructor", is no task's title.
  const titleOf = (id: string) => (Object.hasOwn(titles, id) ? titles[id]! : id)
  if (Array.isArray(value)) return value.map(one => titleOf(String(one))).join(', ') || '—'
  const text = typeof value === 'object' ? (value === null ? '' : JSON.stringify(value)) : String(value ?? '')
  if (field === 'parentId') return titleOf(text) || '—'
  return (field === 'executor' && EXECUTOR.get(text)) || text || '—'
}

export const shownEdits = ({ edits, titles }: PlanChange): ShownEdit[] =>
  edits.map(edit => {
    const isNew = edit.op === 'create'
    const fields = Object.entries(edit.op === 'archive' ? {} : edit.changes).flatMap(
      ([name, { before, after }]) => {
        // The title of a new task stands over its fields.
        if (isNew && name === 'title') return []
        return {
          name,
          label: FIELD_LABELS.get(name) ?? name,
          before: isNew ? null : show(name, before, titles),
          after: show(name, after, titles),
        }
      },
    )
    return { label: OP_LABEL[edit.op], title: edit.title, fields }
  })

export const previewOf = ({ fields }: ShownEdit) =>
  fields.map(({ label, after }) => (isBrief(after) ? `${label}: ${after}` : label)).join(' · ')
