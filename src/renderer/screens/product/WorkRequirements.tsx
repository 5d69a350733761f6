import { DocumentField } from '../../components/fields/DocumentField.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { Section } from '../../components/Section.tsx'
import styles from './editor.module.css'
import type { WorkEditorState } from './work-editor.ts'

const KINDS = [
  { value: 'opportunity', label: 'Opportunity' },
  { value: 'task', label: 'Task' },
]

const REQUIREMENTS = [
  ['description', 'Description', 'Description / requirements'],
  ['outcome', 'Desired outcome', 'Desired outcome'],
  ['acceptanceCriteria', 'Acceptance criteria', 'Acceptance criteria'],
] as const

/** What is asked for, and what was delivered. */
export function WorkRequirements({
  editor: { item, document, asked, change },
  lacksSummary,
}: {
  editor: WorkEditorState
  lacksSummary: boolean
}) {
  const locked = item?.locked ?? false
  const { kind, title, completionSummary, deviationNote = '' } = document
  return (
    <>
      <div className={styles.name}>
        <SelectField
          label="Work kind"
          value={kind}
          options={KINDS}
          disabled={Boolean(item)}
          onChange={next => change({ kind: next as typeof kind })}
        />
        <TextField
          label="Title"
          placeholder="Name the work clearly"
          maxLength={160}
          value={title}
          readOnly={locked}
          autoFocus={!item}
          onChange={event => change({ title: event.target.value })}
        />
      </div>
      {REQUIREMENTS.map(([field, label, heading]) => (
        <Section key={field} label={heading}>
          <DocumentField
            label={label}
            value={document[field]}
            readOnly={locked}
            onChange={text => change({ [field]: text })}
          />
        </Section>
      ))}
      <Section label="Completion summary">
        <DocumentField
          label="Completion summary"
          placeholder="What was delivered?"
          wanted={asked === 'done' && lacksSummary}
          value={completionSummary}
          onChange={text => change({ completionSummary: text })}
        />
        {lacksSummary && (
          <p role="status" className={styles.wanted}>
            Summarize the completed work before marking it done.
          </p>
        )}
      </Section>
      {(locked || item?.document.deviationNote || deviationNote) && (
        <Section label="Deviation notes">
          <DocumentField
            label="Deviation notes"
            placeholder="Where delivery departed from the approved text without changing its scope."
            value={deviationNote}
            onChange={text => change({ deviationNote: text })}
          />
        </Section>
      )}
    </>
  )
}
