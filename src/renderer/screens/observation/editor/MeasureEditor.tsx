import type { Measure } from '@quorvane/api-server'
import { MEASURE_ROLES } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import styles from './editor.module.css'
import { MeasureDetails, type MeasureEditorProps } from './MeasureDetails.tsx'
import { Named } from './Named.tsx'

const same = (values: readonly string[]) => values.map(value => ({ value, label: value }))
const NONE = ''

/** Keeps no copy: each change is the whole changed measure. */
export function MeasureEditor(props: MeasureEditorProps) {
  const { measure, index, catalog, signals, onChange } = props
  const n = index + 1
  const change = (fields: Partial<Measure>) => onChange({ ...measure, ...fields })
  return (
    <fieldset className={styles.measure} aria-label={`Measure ${n}`}>
      <legend>Measure {n}</legend>
      <div className={styles.pair}>
        <TextField
          label="Name"
          aria-label={`Measure name ${n}`}
          required
          maxLength={160}
          value={measure.label}
          onChange={event => change({ label: event.target.value })}
        />
        <SelectField
          label={<Named words="Metric" name={`Measure metric ${n}`} />}
          value={measure.metricId ?? NONE}
          options={[
            { value: NONE, label: 'Choose a metric' },
            ...catalog.map(metric => ({ value: metric.id, label: metric.label })),
          ]}
          onChange={id =>
            change({
              metricId: id || null,
              definitionVersion: catalog.find(metric => metric.id === id)?.version ?? null,
            })
          }
        />
        <SelectField
          label={<Named words="Role" name={`Measure role ${n}`} />}
          value={measure.role}
          options={same(MEASURE_ROLES)}
          onChange={role => change({ role: role as Measure['role'] })}
        />
        <SelectField
          label={<Named words="Status" name={`Measure status ${n}`} />}
          value={measure.status}
          options={same(['active', 'paused', 'ended'])}
          onChange={status => change({ status: status as Measure['status'] })}
        />
      </div>
      <TextArea
        label="Why this matters"
        aria-label={`Measure purpose ${n}`}
        rows={2}
        maxLength={4000}
        value={measure.purpose}
        onChange={event => change({ purpose: event.target.value })}
      />
      <Target {...props} />
      {signals.length > 0 && (
        <SelectField
          label={<Named words="Contract signal" name={`Contract signal ${n}`} />}
          value={measure.signalId ?? NONE}
          options={[
            { value: NONE, label: 'Not bound to a signal' },
            ...signals.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={id => change({ signalId: id || null })}
        />
      )}
      <MeasureDetails {...props} />
      {!measure.metricId && (
        <p className={styles.amb}>Needs a source. This measure can be saved in a plan.</p>
      )}
    </fieldset>
  )
}

interface Threshold {
  kind: 'threshold'
  of: 'value' | 'denominator'
  comparator: 'at_least' | 'at_most'
  /** As typed. */
  value: string
}

const isNumber = (text: string) => text.trim() !== '' && Number.isFinite(Number(text))

/** The measure's target with its number as it was typed; one that says nothing yet stays on the screen alone. */
function shownTarget(criterion: Measure['criterion'], typed: Threshold | null): Threshold | null {
  if (criterion.kind === 'none') return typed && !isNumber(typed.value) ? typed : null
  const isTyped = typed && isNumber(typed.value) && Number(typed.value) === criterion.value
  return { ...criterion, value: isTyped ? typed.value : String(criterion.value) }
}

function Target({ measure, index, catalog, onChange }: MeasureEditorProps) {
  const n = index + 1
  const [typed, setTyped] = useState<Threshold | null>(null)
  const shown = shownTarget(measure.criterion, typed)
  const isGoodLow = catalog.find(({ id }) => id === measure.metricId)?.goodDirection === 'down'
  function change(fields: Partial<Threshold>) {
    const next = { ...shown!, ...fields }
    setTyped(next)
    const criterion = isNumber(next.value)
      ? { ...next, value: Number(next.value) }
      : { kind: 'none' as const }
    onChange({ ...measure, criterion })
  }
  return (
    <div className={styles.pair}>
      <SelectField
        label={<Named words="Target" name={`Measure criterion ${n}`} />}
        value={shown ? 'threshold' : 'none'}
        options={[
          { value: 'none', label: 'No target' },
          { value: 'threshold', label: 'Threshold' },
        ]}
        onChange={kind => {
          if (kind === 'threshold')
            setTyped({ kind: 'threshold', of: 'value', comparator: 'at_least', value: '' })
          else {
            setTyped(null)
            onChange({ ...measure, criterion: { kind: 'none' } })
          }
        }}
      />
      {shown && (
        <>
          <SelectField
            label={<Named words="Reads" name={`Criterion reads ${n}`} />}
            value={shown.of}
            options={[
              { value: 'value', label: 'The metric value' },
              { value: 'denominator', label: 'The count of answers' },
            ]}
            onChange={of => change({ of: of as Threshold['of'] })}
          />
          <SelectField
            label={<Named words="Comparison" name={`Criterion comparator ${n}`} />}
            value={shown.comparator}
            hint={
              isGoodLow &&
              shown.of === 'value' &&
              shown.comparator === 'at_least' &&
              'Less is better for this metric, so “At most” may be what you mean.'
            }
            options={[
              { value: 'at_least', label: 'At least' },
              { value: 'at_most', label: 'At most' },
            ]}
            onChange={comparator => change({ comparator: comparator as Threshold['comparator'] })}
          />
          <TextField
            label="Value"
            aria-label={`Criterion value ${n}`}
            type="number"
            step="any"
            value={shown.value}
            onChange={event => change({ value: event.target.value })}
          />
        </>
      )}
    </div>
  )
}
