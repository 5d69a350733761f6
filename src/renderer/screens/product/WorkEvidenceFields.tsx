import { X } from 'lucide-react'
import { Button, IconButton } from '../../components/Button.tsx'
import fields from '../../components/fields/fields.module.css'
import { Section } from '../../components/Section.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { EvidenceLink } from '../../conversation/goals/EvidenceLinks.tsx'
import { useOwnDraft } from '../../data/drafts/own-drafts.ts'
import { useSessionDestinations } from '../../data/session-destinations.ts'
import { evidenceLabel, safeEvidenceHref, type WorkEvidence, workLabel } from '../../data/work-items.model.ts'
import styles from './editor.module.css'
import { evidenceEntries, type WorkEditorState } from './work-editor.ts'

const KINDS = ['url', 'artifact', 'session', 'case'].map(value => ({ value, label: workLabel(value) }))
const BLANK: WorkEvidence = { kind: 'url', label: '', ref: '' }

/** What shows that the work was done. */
export function WorkEvidenceFields({
  editor: { draftId, item, document, change },
}: {
  editor: WorkEditorState
}) {
  const destinations = useSessionDestinations(item?.sourceDiscussionId)
  const draft = useOwnDraft(evidenceEntries, draftId)
  const entry = draft.value ?? BLANK
  const { evidence } = document
  const label = entry.label.trim()
  const ref = entry.ref.trim()
  function add() {
    change({ evidence: [...evidence, { kind: entry.kind, label, ref }] })
    // The next one is often of the same kind.
    draft.write({ ...BLANK, kind: entry.kind })
  }
  return (
    <Section label="Evidence">
      {evidence.length > 0 && (
        <ul className={styles.evidence}>
          {evidence.map((row, index) => (
            <li key={index}>
              <EvidenceLink
                label={evidenceLabel(row)}
                href={safeEvidenceHref(row, destinations)}
                otherwise={row.kind === 'session' ? `Session ${row.ref}` : 'Invalid link'}
              />
              <IconButton
                label={`Remove ${evidenceLabel(row)}`}
                onClick={() => change({ evidence: evidence.filter((_, at) => at !== index) })}
              >
                <X aria-hidden="true" />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      <div className={styles.entry}>
        <StudioSelect
          ariaLabel="Evidence kind"
          value={entry.kind}
          options={KINDS}
          fullWidth
          onChange={kind => draft.write({ ...entry, kind: kind as WorkEvidence['kind'] })}
        />
        <input
          aria-label="Evidence label"
          placeholder="Evidence label"
          className={fields.input}
          value={entry.label}
          onChange={event => draft.write({ ...entry, label: event.target.value })}
        />
        <input
          aria-label="Evidence reference"
          placeholder="Artifact, session ID, or HTTPS URL"
          className={fields.input}
          value={entry.ref}
          onChange={event => draft.write({ ...entry, ref: event.target.value })}
        />
        <Button size="small" disabled={!label || !ref} onClick={add}>
          + Add evidence
        </Button>
      </div>
    </Section>
  )
}
