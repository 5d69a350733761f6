/*
 * Two halves of a controlled form over one ObservationConfig: the texts that say what is asked,
 * and the settings for when, how often and by whom it is checked. Neither half keeps state of its
 * own. An edit builds a new config from the one in the props and passes it to onChange, so a field
 * shows the change once the parent hands the new config back. Optional settings such as the
 * Initiative, the start and the decision date become null when emptied, while the text fields keep
 * an empty string.
 */
import type { ObservationConfig, ObservationList, ObservationSettings } from '@quorvane/api-server'
import { dayIn, dayLabel } from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { DateRangePicker } from '../../../components/fields/DateRangePicker.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { TimeSelect } from '../../../components/fields/TimeSelect.tsx'
import { SessionModelPicker } from '../../../conversation/pickers/ModelPicker.tsx'
import { otherClock } from '../../../lib/dates.ts'
import styles from './editor.module.css'
import { Named } from './Named.tsx'
import { startDay, startOf } from './observation-draft.ts'

export interface FormProps {
  config: ObservationConfig
  /**
   * Undefined counts as still loading: the Initiative select then says so, and the hint about
   * unconnected company metrics waits, since an empty catalog can't be told from one that hasn't
   * come. QuestionFields doesn't read it.
   */
  list: ObservationList | undefined
  /**
   * Takes the whole next config, not a patch, so the parent must replace what it holds.
   */
  onChange(config: ObservationConfig): void
}

/**
 * Title and question lie at the top of the config, the success criteria inside `observation`. That
 * is why the last handler spreads twice: without the inner spread, typing there would drop the
 * measures and the schedule. The title's limit of 120 matches the length to which withVersions
 * cuts a name taken from a metric.
 */
export const QuestionFields = ({ config, onChange }: FormProps) => (
  <>
    <TextField
      label="Title"
      aria-label="Observation title"
      required
      autoFocus
      maxLength={120}
      value={config.name}
      onChange={event => onChange({ ...config, name: event.target.value })}
    />
    <TextArea
      label="Question and instructions"
      aria-label="Observation question"
      required
      maxLength={12_000}
      placeholder="What are you trying to learn about this feature, experiment, or fix?"
      value={config.guidance}
      onChange={event => onChange({ ...config, guidance: event.target.value })}
    />
    <TextArea
      label="Overall success criteria"
      aria-label="Observation success criteria"
      rows={2}
      maxLength={12_000}
      value={config.observation.successCriteria}
      onChange={event =>
        onChange({ ...config, observation: { ...config.observation, successCriteria: event.target.value } })
      }
    />
  </>
)

/** When, how often and by whom it is checked. */
export function ScheduleSide({ config, list, onChange }: FormProps) {
  const { observation } = config
  // Merges shallowly, so a nested value replaces the old one whole: going from 7 to 3 days passes
  // `{ ...cadence, everyDays: 3 }`, or the mode would be lost. Settings that must change together
  // belong in one call, as missionId and measures do, because two calls in one render would both
  // start from the same config and the second would undo the first.
  const change = (fields: Partial<ObservationSettings>) =>
    onChange({ ...config, observation: { ...observation, ...fields } })
  // Null until a start is chosen. The stored instant is read back as a day in config.timezone, the
  // same zone in which the picker's handler turns a day into an instant. With two different zones,
  // a chosen day could come back as the one before or after.
  const started = startDay(config)
  // The picker takes a range even when nothing is chosen, so today in the config's zone fills in,
  // with `isEmpty` set beside it. It isn't saved until a date is picked. Of a picked range only
  // `from` is read: 3 to 9 May starts on 3 May.
  const day = started ?? dayIn(new Date(), config.timezone)
  // An emptied interval is held as 0, since Number('') is 0, and `|| ''` shows that 0 as an empty
  // field instead of a digit in the way of typing.
  return (
    <>
      <SelectField
        label={<Named words="Initiative (optional)" name="Observation Initiative" />}
        value={observation.missionId ?? ''}
        // Only open ones are offered; what one reached may still be observed.
        placeholder={list ? 'Closed Initiative' : 'Loading…'}
        options={[
          { value: '', label: 'Standalone observation' },
          ...(list?.initiatives ?? []).map(({ id, title }) => ({
            value: id,
            label: title || 'Untitled Initiative',
          })),
        ]}
        onChange={id =>
          change({
            missionId: id || null,
            // What a measure reports on was promised by the initiative before.
            measures: observation.measures.map(measure => ({ ...measure, signalId: null })),
          })
        }
      />
      {list && list.metricCatalog.length === 0 && (
        <p className={styles.dim}>
          No company metrics are connected.{' '}
          <Link to="/settings/integrations?open=company-mcp" className={styles.link}>
            Connect company metrics
          </Link>
          .
        </p>
      )}
      <div className={styles.field}>
        <span className={styles.caption}>Observation start / launch date</span>
        <DateRangePicker
          label={started ? `Started ${dayLabel(started)}` : 'Choose start date'}
          isEmpty={!started}
          value={{ from: day, to: day }}
          onChange={({ from }) => change({ startedAt: startOf(from, config.timezone) })}
        />
        <p className={styles.dim}>The first selected date is the launch date.</p>
        {started && (
          <Button size="small" variant="quiet" onClick={() => change({ startedAt: null })}>
            Clear date
          </Button>
        )}
      </div>
      <TextField
        label="Decide by"
        type="date"
        value={observation.decideBy ?? ''}
        onChange={event => change({ decideBy: event.target.value || null })}
      />
      <div className={styles.field}>
        <span className={styles.caption}>Daily check time</span>
        <TimeSelect value={observation.checkTime} onChange={checkTime => change({ checkTime })} />
        {otherClock(config.timezone) && <p className={styles.dim}>{otherClock(config.timezone)}</p>}
      </div>
      <TextField
        label="Default interval (days)"
        aria-label="Default cadence days"
        type="number"
        required
        min={1}
        max={365}
        value={observation.cadence.everyDays || ''}
        onChange={event =>
          change({ cadence: { ...observation.cadence, everyDays: Number(event.target.value) } })
        }
      />
      <SelectField
        label={<Named words="Cadence control" name="Default cadence mode" />}
        value={observation.cadence.mode}
        options={[
          { value: 'adaptive', label: 'Agent can adjust with a reason' },
          { value: 'manual', label: 'Keep my intervals' },
        ]}
        onChange={mode =>
          change({ cadence: { ...observation.cadence, mode: mode as 'adaptive' | 'manual' } })
        }
      />
      <SelectField
        label={<Named words="Notifications" name="Observation notifications" />}
        value={observation.notifications}
        options={[
          { value: 'important', label: 'Important changes' },
          { value: 'every_check', label: 'Every completed check' },
          { value: 'none', label: 'None' },
        ]}
        onChange={chosen => change({ notifications: chosen as ObservationSettings['notifications'] })}
      />
      <div className={styles.field}>
        <span className={styles.caption}>Agent</span>
        <SessionModelPicker selection={config} onChange={chosen => onChange({ ...config, ...chosen })} />
      </div>
    </>
  )
}
