import type { SalesLead } from '@quorvane/api-server'
import { Link } from 'react-router'
import { DecimalField } from '../../components/fields/DecimalField.tsx'
import { DocumentField } from '../../components/fields/DocumentField.tsx'
import { Field } from '../../components/fields/Field.tsx'
import { MoneyField } from '../../components/fields/MoneyField.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { LinkField, TextField } from '../../components/fields/TextField.tsx'
import { Section } from '../../components/Section.tsx'
import { useMissions } from '../../data/mission-board.data.ts'
import { type AudienceRecord, audienceTitle, formatMoney } from '../../data/sales.model.ts'
import { displayCase } from '../../lib/display-case.ts'
import { Evidence } from './Evidence.tsx'
import styles from './Sales.module.css'
import type { SalesEditor } from './sales-editor.ts'
import type { Pipeline } from './sales-view.ts'

const CURRENCIES = ['USD', 'EUR', 'GBP', 'CAD', 'AUD', 'SGD', 'THB']

interface LeadFieldsProps {
  editor: SalesEditor<SalesLead>
  pipeline: Pipeline
  audiences: readonly AudienceRecord[]
  stageFixed: boolean
  /** Takes effect at once; it is no edit. */
  onStage(stageId: string): void
}

export function LeadFields({ editor, pipeline, audiences, stageFixed, onStage }: LeadFieldsProps) {
  const { document, isNew, change } = editor
  const { fit, currency, fields, audienceId } = document
  const text = (
    label: string,
    field: 'company' | 'contactName' | 'role' | 'email' | 'nextStep',
    { type = 'text', most = 200 } = {},
  ) => (
    <TextField
      label={label}
      type={type}
      maxLength={most}
      value={document[field]}
      onChange={event => change({ [field]: event.target.value })}
    />
  )
  const setField = (id: string, value: string | number | null) => {
    const { [id]: _, ...others } = fields
    change({ fields: value === null || value === '' ? others : { ...others, [id]: value } })
  }

  return (
    <>
      <TextField
        label="Name"
        placeholder="Person or organization"
        maxLength={200}
        autoFocus={isNew}
        value={document.title}
        onChange={event => change({ title: event.target.value })}
      />
      <div className={styles.fields}>
        {!isNew && document.status !== 'lost' && (
          <SelectField
            label="Stage"
            value={document.stageId}
            disabled={stageFixed}
            hint={editor.isDirty && 'Save your edits first.'}
            options={pipeline.stages.map(({ id, name }) => ({ value: id, label: name }))}
            onChange={stageId => stageId !== document.stageId && onStage(stageId)}
          />
        )}
        <SelectField
          label="Audience"
          value={audienceId ?? ''}
          options={[
            { value: '', label: 'No audience' },
            ...audiences
              .filter(({ id, document }) => !document.archived || id === audienceId)
              .map(audience => ({ value: audience.id, label: audienceTitle(audience) })),
          ]}
          onChange={id => change({ audienceId: id || null })}
        />
        <InitiativeField missionId={document.missionId} onChange={missionId => change({ missionId })} />
      </div>
      <Section label="Contact">
        <div className={styles.fields}>
          {text('Company', 'company')}
          {text('Contact', 'contactName')}
          {text('Role', 'role')}
          {text('Email', 'email', { type: 'email', most: 320 })}
          <LinkField
            label="Website"
            maxLength={2000}
            value={document.website}
            onChange={website => change({ website })}
          />
        </div>
      </Section>
      <Section label="Found" right={fit !== null && <span className={styles.dim}>Fit {fit} of 100</span>}>
        <div className={styles.fields}>
          <TextField
            label="Source"
            placeholder="Website, referral, event…"
            maxLength={200}
            value={document.source.label}
            onChange={event => change({ source: { ...document.source, label: event.target.value } })}
          />
          <LinkField
            label="Source link"
            maxLength={2000}
            value={document.source.url}
            onChange={url => change({ source: { ...document.source, url } })}
          />
        </div>
        <LongText label="Notes" value={document.notes} onChange={notes => change({ notes })} />
      </Section>
      <Section label="Next">
        <div className={styles.fields}>
          {text('Next step', 'nextStep', { most: 1000 })}
          <TextField
            label="Due date"
            type="date"
            value={document.dueDate ?? ''}
            onChange={event => change({ dueDate: event.target.value || null })}
          />
          <Field
            label="Amount"
            hint={document.valueCents !== null && formatMoney(document.valueCents, currency)}
          >
            {({ id }) => (
              <MoneyField
                id={id}
                ariaLabel="Amount"
                currency={currency}
                valueCents={document.valueCents}
                placeholder="0.00"
                onChange={valueCents => change({ valueCents })}
              />
            )}
          </Field>
          <SelectField
            label="Currency"
            value={currency}
            options={[...new Set([...CURRENCIES, currency])].map(code => ({ value: code, label: code }))}
            onChange={code => change({ currency: code })}
          />
          {pipeline.goal && (
            <DecimalField
              label={pipeline.goal.label}
              value={document.outcome}
              onChange={outcome => change({ outcome })}
            />
          )}
          {pipeline.fields.map(({ id, name, type }) =>
            type === 'number' ? (
              <DecimalField
                key={id}
                label={name}
                value={typeof fields[id] === 'number' ? fields[id] : null}
                onChange={value => setField(id, value)}
              />
            ) : (
              <TextField
                key={id}
                label={name}
                value={fields[id] ?? ''}
                onChange={event => setField(id, event.target.value)}
              />
            ),
          )}
        </div>
      </Section>
      <Evidence evidence={document.evidence} />
    </>
  )
}

export function InitiativeField(props: { missionId: string | null; onChange(id: string | null): void }) {
  const { missionId, onChange } = props
  const missions = useMissions()
  return (
    <SelectField
      label="Linked Initiative"
      value={missionId ?? ''}
      placeholder="Another conversation"
      options={[
        { value: '', label: 'No linked Initiative' },
        ...missions.map(({ id, title, stage }) => ({ value: id, label: title, hint: displayCase(stage) })),
      ]}
      hint={
        missionId && (
          <Link to={`/initiatives/${encodeURIComponent(missionId)}`} className={styles.link}>
            Open Initiative
          </Link>
        )
      }
      onChange={id => onChange(id || null)}
    />
  )
}

export const LongText = (props: {
  label: string
  value: string
  placeholder?: string
  onChange(text: string): void
}) => (
  <div className={styles.long}>
    <h3>{props.label}</h3>
    <DocumentField {...props} />
  </div>
)
