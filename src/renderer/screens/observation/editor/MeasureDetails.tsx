import type { Measure, MetricDefinition, ObservationSettings } from '@quorvane/api-server'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import styles from './editor.module.css'
import { Named } from './Named.tsx'
import { type FilterKind, filterValue, snapshotIdIn } from './observation-draft.ts'

export interface MeasureEditorProps {
  measure: Measure
  index: number
  catalog: MetricDefinition[]
  /** What the linked initiative promised. */
  signals: { id: string; name: string }[]
  cadence: ObservationSettings['cadence']
  onChange(measure: Measure): void
}

const CADENCE_MODES = [
  { value: 'adaptive', label: 'Agent can adjust with a reason' },
  { value: 'manual', label: 'Keep this interval' },
]

export function MeasureDetails({ measure, index, cadence, onChange }: MeasureEditorProps) {
  const n = index + 1
  const { window, baseline } = measure
  const change = (fields: Partial<Measure>) => onChange({ ...measure, ...fields })
  const { everyDays } = cadence
  return (
    <details
      open
      className={styles.details}
      // A field that can’t be seen could not say why nothing is saved.
      onInvalidCapture={event => {
        event.currentTarget.open = true
      }}
    >
      <summary>Window, comparison, cadence, and population</summary>
      <div className={styles.pair}>
        <SelectField
          label={<Named words="Evaluation window" name={`Measure window ${n}`} />}
          value={window.kind}
          options={[
            { value: 'rolling', label: 'Rolling completed days' },
            { value: 'since_start', label: 'Since observation start' },
          ]}
          onChange={kind =>
            change({ window: kind === 'rolling' ? { kind, days: 7 } : { kind: 'since_start' } })
          }
        />
        {window.kind === 'rolling' && (
          <TextField
            label="Window days"
            aria-label={`Window days ${n}`}
            type="number"
            required
            min={1}
            max={366}
            value={window.days || ''}
            onChange={event => change({ window: { kind: 'rolling', days: Number(event.target.value) } })}
          />
        )}
        <SelectField
          label={<Named words="Baseline" name={`Measure baseline ${n}`} />}
          value={baseline.kind}
          options={[
            { value: 'none', label: 'No comparison' },
            { value: 'previous_period', label: 'Previous period' },
            { value: 'saved', label: 'Saved measurement' },
          ]}
          onChange={kind =>
            change({
              baseline:
                kind === 'saved' ? { kind, snapshotId: '' } : { kind: kind as 'none' | 'previous_period' },
            })
          }
        />
        {baseline.kind === 'saved' && (
          <TextField
            label="Saved measurement link or ID"
            aria-label={`Saved baseline ${n}`}
            required
            placeholder="Paste a saved Insights link"
            value={baseline.snapshotId}
            onChange={event =>
              change({ baseline: { kind: 'saved', snapshotId: snapshotIdIn(event.target.value) } })
            }
          />
        )}
        <SelectField
          label={<Named words="Cadence" name={`Measure cadence ${n}`} />}
          value={measure.cadence ? 'own' : 'default'}
          options={[
            { value: 'default', label: `Default: every ${everyDays} ${everyDays === 1 ? 'day' : 'days'}` },
            { value: 'own', label: 'Independent cadence' },
          ]}
          onChange={kind => change({ cadence: kind === 'own' ? { ...cadence } : null })}
        />
        {measure.cadence && (
          <>
            <TextField
              label="Every (days)"
              aria-label={`Measure interval ${n}`}
              type="number"
              required
              min={1}
              max={365}
              value={measure.cadence.everyDays || ''}
              onChange={event =>
                change({ cadence: { ...measure.cadence!, everyDays: Number(event.target.value) } })
              }
            />
            <SelectField
              label={<Named words="Cadence control" name={`Measure cadence mode ${n}`} />}
              value={measure.cadence.mode}
              options={CADENCE_MODES}
              onChange={mode =>
                change({ cadence: { ...measure.cadence!, mode: mode as 'adaptive' | 'manual' } })
              }
            />
          </>
        )}
      </div>
      <TextArea
        label="Maturity requirement"
        aria-label={`Measure maturity ${n}`}
        rows={2}
        maxLength={4000}
        placeholder="For example: cohorts need 30 days before this result is meaningful."
        value={measure.maturityNote}
        onChange={event => change({ maturityNote: event.target.value })}
      />
      <Filters filters={measure.filters} n={n} onChange={filters => change({ filters })} />
    </details>
  )
}

const KINDS = [
  { value: 'string', label: 'Text' },
  { value: 'number', label: 'Number' },
  { value: 'boolean', label: 'Boolean' },
]

function Filters({
  filters,
  n,
  onChange,
}: {
  filters: Measure['filters']
  n: number
  onChange(filters: Measure['filters']): void
}) {
  const [key, setKey] = useState('')
  const [text, setText] = useState('')
  const [kind, setKind] = useState<FilterKind>('string')
  const name = key.trim()
  const value = filterValue(kind, text)
  const isAddable = Boolean(name) && !Object.hasOwn(filters, name) && value !== null
  function add() {
    if (!isAddable) return
    onChange({ ...filters, [name]: value })
    setKey('')
    setText('')
  }
  return (
    <div className={styles.filters}>
      <h2>Population and filters</h2>
      <p className={styles.dim}>Use keys your source supports.</p>
      {Object.entries(filters).map(([key, value]) => (
        <p key={key} className={styles.filter}>
          <span>
            {key}: {String(value)} <span className={styles.dim}>({typeof value})</span>
          </span>
          <Button
            size="small"
            variant="quiet"
            aria-label={`Remove filter ${key} from measure ${n}`}
            onClick={() =>
              onChange(Object.fromEntries(Object.entries(filters).filter(([one]) => one !== key)))
            }
          >
            Remove
          </Button>
        </p>
      ))}
      <div className={styles.adding}>
        <TextField
          label="Key"
          aria-label={`Filter key ${n}`}
          maxLength={100}
          // Saved without it, the measure would read everyone under the name of a few.
          ref={field => field?.setCustomValidity(name && 'Press “Add filter”, or empty this field.')}
          value={key}
          onChange={event => setKey(event.target.value)}
        />
        {kind === 'boolean' ? (
          <SelectField
            label={<Named words="Value" name={`Filter value ${n}`} />}
            value={text || 'false'}
            options={[
              { value: 'false', label: 'False' },
              { value: 'true', label: 'True' },
            ]}
            onChange={setText}
          />
        ) : (
          <TextField
            label="Value"
            aria-label={`Filter value ${n}`}
            inputMode={kind === 'number' ? 'decimal' : 'text'}
            maxLength={500}
            value={text}
            onChange={event => setText(event.target.value)}
          />
        )}
        <SelectField
          label={<Named words="Type" name={`Filter type ${n}`} />}
          value={kind}
          options={KINDS}
          onChange={next => {
            setKind(next as FilterKind)
            setText('')
          }}
        />
        <Button disabled={!isAddable} onClick={add}>
          Add filter
        </Button>
      </div>
    </div>
  )
}
