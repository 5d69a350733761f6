import type { AutomationList } from '@quorvane/api-server'
import { CheckField } from '../../components/fields/choices.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import styles from './AutomationEditor.module.css'
import type { DraftFieldsProps } from './ScheduleFields.tsx'

const SUPPORT_EVENTS = [
  ['report.created', 'A report is created'],
  ['customer.replied', 'A customer replies'],
] as const

export function EventFields({
  draft,
  sources,
  onChange,
}: DraftFieldsProps & { sources: AutomationList['sources'] }) {
  const { connectionId, eventTypes } = draft
  if (draft.support)
    return (
      <SelectField
        label="Event source"
        disabled
        value="all"
        onChange={() => {}}
        options={[{ value: 'all', label: 'Every support source' }]}
      />
    )
  const choose = (id: string) =>
    onChange({
      ...draft,
      connectionId: id,
      eventSource: id && `cx:${id}`,
      eventTypes: id ? SUPPORT_EVENTS.map(([type]) => type) : [],
      eventTypesText: '',
    })
  const tick = (type: string, on: boolean) =>
    onChange({ ...draft, eventTypes: on ? [...eventTypes, type] : eventTypes.filter(one => one !== type) })
  return (
    <>
      <SelectField
        label="Event source"
        value={connectionId}
        onChange={choose}
        options={[
          ...sources.map(({ id, label, status }) => ({ value: id, label, hint: status })),
          {
            value: '',
            label: 'Custom signed events',
            hint: 'Connect an event source from your own system',
          },
        ]}
      />
      {connectionId ? (
        <fieldset aria-label="Run when">
          <span className={styles.caption}>Run when</span>
          {SUPPORT_EVENTS.map(([type, label]) => (
            <CheckField
              key={type}
              label={label}
              checked={eventTypes.includes(type)}
              onChange={on => tick(type, on)}
            />
          ))}
        </fieldset>
      ) : (
        <>
          <TextField
            label="Source name"
            placeholder="my-product"
            maxLength={200}
            value={draft.eventSource}
            onChange={event => onChange({ ...draft, eventSource: event.target.value })}
          />
          <TextField
            label="Event types"
            placeholder="account.created, payment.failed"
            hint="Separate event types with commas."
            value={draft.eventTypesText}
            onChange={event => onChange({ ...draft, eventTypesText: event.target.value })}
          />
          {draft.id && (
            <CheckField
              label="Generate a new signing key on save"
              hint="Replaces the current key"
              checked={draft.rotateSigningSecret}
              onChange={rotateSigningSecret => onChange({ ...draft, rotateSigningSecret })}
            />
          )}
        </>
      )}
    </>
  )
}
