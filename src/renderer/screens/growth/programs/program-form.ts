// A program as it is edited. What the founder typed stays until it is saved, also while the program runs.
import type { ContentFormat, ContentProgram } from '@quorvane/api-server'
import type { ContentProgramDocument } from '@quorvane/operating-contracts'
import { recordDrafts, useRecordEditor } from '../../../data/drafts/record-editor.ts'
import { useContentProgramActions } from '../../../data/programs.data.ts'

export interface ProgramForm extends Omit<ContentProgramDocument, 'topics' | 'timezone' | 'state'> {
  /** One a line, as typed. */
  topics: string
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

function formOf({ id, document: { timezone: _, state: __, topics, ...document } }: ContentProgram) {
  return { id, document: { ...document, topics: topics.join('\n') } satisfies ProgramForm }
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
    save: async ({ revision, topics, ...document }, requestId) =>
      formOf(
        await saveProgram({
          ...(program ? { id: program.id, expectedRevision: revision } : { requestId }),
          document: { ...trimmed(document), topics: linesOf(topics) },
        }),
      ),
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
