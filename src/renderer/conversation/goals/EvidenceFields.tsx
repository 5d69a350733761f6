import { Plus, X } from 'lucide-react'
import { Button, IconButton } from '../../components/Button.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import type { WorkEvidence } from '../../data/work-items.model.ts'
import { isDoubleClick } from '../../lib/double-click.ts'
import { EvidenceLinks } from './EvidenceLinks.tsx'
import styles from './goals.module.css'

const KINDS = (['url', 'artifact', 'session', 'case'] as const).map(value => ({ value, label: value }))
const NEW_ROW: WorkEvidence = { kind: 'url', label: 'Result evidence', ref: '' }

export function EvidenceFields({
  evidence,
  onChange,
}: {
  evidence: readonly WorkEvidence[]
  onChange(evidence: WorkEvidence[]): void
}) {
  const change = (index: number, fields: Partial<WorkEvidence>) =>
    onChange(evidence.map((row, at) => (at === index ? { ...row, ...fields } : row)))
  return (
    <fieldset className={styles.evidence}>
      <legend>Evidence</legend>
      {evidence.length > 0 && <EvidenceLinks evidence={evidence} />}
      {evidence.map((row, index) => {
        const name = `Evidence ${index + 1}`
        return (
          <div key={index} className={styles.evidenceRow}>
            <StudioSelect
              ariaLabel={`${name} type`}
              value={row.kind}
              options={KINDS}
              onChange={kind => change(index, { kind: kind as WorkEvidence['kind'] })}
            />
            <input
              aria-label={`${name} label`}
              required
              maxLength={200}
              placeholder="Evidence label"
              value={row.label}
              onChange={event => change(index, { label: event.target.value })}
            />
            <input
              aria-label={`${name} reference`}
              required
              placeholder={row.kind === 'url' ? 'https://…' : 'Record ID'}
              value={row.ref}
              onChange={event => change(index, { ref: event.target.value })}
            />
            <IconButton
              label={`Remove evidence ${index + 1}`}
              onClick={press => !isDoubleClick(press) && onChange(evidence.filter((_, at) => at !== index))}
            >
              <X aria-hidden="true" />
            </IconButton>
          </div>
        )
      })}
      <Button variant="quiet" size="small" addsFields onClick={() => onChange([...evidence, NEW_ROW])}>
        <Plus aria-hidden="true" />
        Add evidence
      </Button>
    </fieldset>
  )
}
