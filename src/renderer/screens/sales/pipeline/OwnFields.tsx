import { useState } from 'react'
import { ConfirmDialog } from '../../../components/ConfirmDialog.tsx'
import { Section } from '../../../components/Section.tsx'
import { StudioSelect } from '../../../components/StudioSelect.tsx'
import { AddButton, NameInput, RemoveButton, Row } from './PipelineRow.tsx'
import { made, type PipelineDraft, renamed, without } from './pipeline-draft.ts'

const MOST_FIELDS = 8

interface SectionProps {
  draft: PipelineDraft
  change(fields: Partial<PipelineDraft>): void
}

/** What the company notes of its leads beyond what every company does. */
export function OwnFields({ draft: { fields }, change }: SectionProps) {
  const [removing, setRemoving] = useState<PipelineDraft['fields'][number] | null>(null)
  return (
    <>
      <Section label="Lead fields">
        {fields.map((field, at) => (
          <Row key={field.id}>
            <NameInput
              label={`Field ${at + 1} name`}
              value={field.name}
              onChange={name => change({ fields: renamed(fields, field.id, name) })}
            />
            <StudioSelect
              ariaLabel={`Field ${at + 1} type`}
              value={field.type}
              options={[
                { value: 'text', label: 'Text' },
                { value: 'number', label: 'Number' },
              ]}
              onChange={type =>
                change({
                  fields: fields.with(at, { ...field, type: type === 'number' ? 'number' : 'text' }),
                })
              }
            />
            <RemoveButton name={field.name} onClick={() => setRemoving(field)} />
          </Row>
        ))}
        <AddButton
          disabled={fields.length >= MOST_FIELDS}
          onClick={() => change({ fields: [...fields, { ...made(), name: 'New field', type: 'text' }] })}
        >
          Add field
        </AddButton>
      </Section>
      {removing && (
        <ConfirmDialog
          title="Remove this field?"
          confirmLabel="Remove field"
          description={`Leads keep the ${removing.name} they already have, but it no longer shows or filters.`}
          onClose={() => setRemoving(null)}
          onConfirm={() => {
            change({ fields: without(fields, removing.id) })
            setRemoving(null)
          }}
        />
      )}
    </>
  )
}
