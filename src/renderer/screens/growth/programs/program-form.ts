// A program as it is edited. What the founder typed stays until it is saved, also while the program runs.
import type { ContentFormat, ContentProgram } from '@quorvane/api-server'
import { type ContentProgramDocument, filmedTopics } from '@quorvane/operating-contracts'
import { joinLists } from '../../../data/drafts/join-lists.ts'
import { recordDrafts, useRecordEditor } from '../../../data/drafts/record-editor.ts'
import { useContentProgramActions } from '../../../data/programs.data.ts'

export interface ProgramForm extends Omit<ContentProgramDocument, 'topics' | 'timezone' | 'state'> {
  /** Those to come, one a line, as typed. */
  topics: string
  /** Once there are any, they stand apart: no words tell a mended topic from another one. */
  filmed?: string
}

const drafts = recordDrafts<ProgramForm>('qv:content-program')

const START: Omit<ProgramForm, 'formatIds'> = {
  revision: 0,
  title: '',
  audience: '',
  offer: '',
  objective: '',
  topics: 'First topic',
  destinations: [],
  cronExpression: '0 9 * * 1',
  measurementQuestion: '',
}

export const linesOf = (text: string) =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)

const trimmed = <Document extends object>(document: Document): Document =>
  Object.fromEntries(
    Object.entries(document).map(([name, value]) => [name, typeof value === 'string' ? value.trim() : value]),
  ) as Document

function formOf({ id, runtimeTopicCursor, document: read }: ContentProgram) {
  const { timezone: _, state: __, topics, ...document } = read
  const filmed = filmedTopics(topics, runtimeTopicCursor)
  const form: ProgramForm = { ...document, topics: topics.slice(filmed.length).join('\n') }
  return { id, document: filmed.length ? { ...form, filmed: filmed.join('\n') } : form }
}

const entriesOf = (text = '') => linesOf(text).map(id => ({ id }))

/** Line by line: what the series filmed while the founder wrote is no longer to come in their list, either. */
function joined(edits: Partial<ProgramForm>, from: ProgramForm, newer: ProgramForm): Partial<ProgramForm> {
  const lists = (['filmed', 'topics'] as const).filter(name => edits[name] !== undefined)
  const lines = lists.map(name => {
    const all = joinLists(entriesOf(edits[name]), entriesOf(from[name]), entriesOf(newer[name]))
    return [name, all.map(({ id }) => id).join('\n')]
  })
  return { ...edits, ...Object.fromEntries(lines) }
}

/** A new program begins with the first format there is. */
export function useProgramEditor(program: ContentProgram | null, formats: readonly ContentFormat[]) {
  const { saveProgram, setState, busy } = useContentProgramActions()
  const first = formats.find(({ document }) => !document.archived)
  const editor = useRecordEditor({
    drafts,
    draftId: program?.id ?? 'new',
    record: program && formOf(program),
    start: { ...START, formatIds: first ? [first.id] : [] },
    fallback: 'The draft could not be saved.',
    carry: joined,
    save: async ({ revision, topics, filmed, ...document }, requestId) => {
      const made = linesOf(filmed ?? '')
      return formOf(
        await saveProgram({
          ...(program ? { id: program.id, expectedRevision: revision } : { requestId }),
          ...(filmed !== undefined && { runtimeTopicCursor: made.length }),
          document: { ...trimmed(document), topics: [...made, ...linesOf(topics)] },
        }),
      )
    },
  })
  return {
    ...editor,
    busy,
    /** Whatever stands in the form goes on from the version that this makes. */
    setState: (programId: string, expectedRevision: number, state: 'active' | 'paused' | 'ended') =>
      setState({ programId, expectedRevision, state }).then(formOf),
  }
}
export type ProgramEditing = ReturnType<typeof useProgramEditor>
