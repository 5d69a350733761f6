import type { AutomationList } from '@quorvane/api-server'
import { Link } from 'react-router'
import { CheckField } from '../../components/fields/choices.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../components/fields/TextField.tsx'
import { Section } from '../../components/Section.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { Switch } from '../../components/Switch.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useSales } from '../../data/sales.data.ts'
import { salesContextOptions } from '../../data/sales.model.ts'
import styles from './AutomationEditor.module.css'
import { isBuiltIn } from './automation-draft.ts'
import { EventFields } from './EventFields.tsx'
import { BriefScheduleFields, type DraftFieldsProps, ScheduleFields } from './ScheduleFields.tsx'

const TRIGGERS = [
  { value: 'scheduled', label: 'On a schedule' },
  { value: 'reactive', label: 'When an event arrives' },
] as const

export const AutomationWords = ({ draft, isNew, onChange }: DraftFieldsProps & { isNew: boolean }) => (
  <>
    <TextField
      label="Name"
      maxLength={120}
      placeholder="Give this agent a name"
      autoFocus={isNew}
      disabled={isBuiltIn(draft)}
      value={draft.name}
      onChange={event => onChange({ ...draft, name: event.target.value })}
    />
    <TextArea
      label="Prompt"
      className={styles.prompt!}
      maxLength={12_000}
      placeholder="What should this agent do? Describe its task, the accounts or sources it should use, and the result you want saved."
      value={draft.guidance}
      onChange={event => onChange({ ...draft, guidance: event.target.value })}
    />
  </>
)

export function AutomationSettings({
  draft,
  data,
  isNew,
  onChange,
}: DraftFieldsProps & { data: AutomationList; isNew: boolean }) {
  const props = { draft, onChange }
  return (
    <>
      <Section label="When it runs">
        <div className={styles.fields}>
          {isNew && (
            <Tabs
              label="Trigger"
              look="switch"
              tabs={TRIGGERS}
              value={draft.kind}
              onChange={kind => onChange({ ...draft, kind })}
            />
          )}
          {draft.kind === 'reactive' ? (
            <EventFields {...props} sources={data.sources} />
          ) : draft.brief ? (
            <BriefScheduleFields {...props} isMailed={data.mailsBriefs} />
          ) : (
            <ScheduleFields {...props} />
          )}
        </div>
      </Section>
      {!isBuiltIn(draft) && <SalesContext {...props} />}
      {draft.support && <BugBuilds {...props} />}
      {draft.library === undefined && !draft.brief && (
        <MetricsContext {...props} catalog={data.metricCatalog} />
      )}
    </>
  )
}

/** The audience or lead that the agent works for. */
function SalesContext({ draft, onChange }: DraftFieldsProps) {
  const options = salesContextOptions(useSales().data)
  return (
    <SelectField
      label="Sales context (optional)"
      hint="Each run loads this record and its current state."
      value={draft.salesRecordId}
      placeholder="A record that is no longer open"
      options={[{ value: '', label: 'No Sales record', hint: 'Use workspace context only' }, ...options]}
      onChange={salesRecordId => onChange({ ...draft, salesRecordId })}
    />
  )
}

const BUG_BUILDS = 'Build verified bugs and open pull requests without approval'
const BUG_BUILD_LIMITS = [1, 2, 3, 4, 5]

const BugBuilds = ({ draft, onChange }: DraftFieldsProps) => (
  <div className={styles.row}>
    <span>{BUG_BUILDS}</span>
    {draft.bugBuildLimit !== null && (
      <StudioSelect
        ariaLabel="Builds a day"
        value={String(draft.bugBuildLimit)}
        onChange={limit => onChange({ ...draft, bugBuildLimit: Number(limit) })}
        options={BUG_BUILD_LIMITS.map(limit => ({ value: String(limit), label: `Up to ${limit} a day` }))}
      />
    )}
    <Switch
      ariaLabel={BUG_BUILDS}
      checked={draft.bugBuildLimit !== null}
      onChange={on => onChange({ ...draft, bugBuildLimit: on ? 3 : null })}
    />
  </div>
)

function MetricsContext({
  draft,
  catalog,
  onChange,
}: DraftFieldsProps & { catalog: AutomationList['metricCatalog'] }) {
  const { metricsEnabled, metricIds } = draft
  const groups = [...new Set(catalog.map(metric => metric.group))]
  const tick = (id: string, on: boolean) =>
    onChange({ ...draft, metricIds: on ? [...metricIds, id] : metricIds.filter(one => one !== id) })
  return (
    <details className={styles.metrics} open={metricsEnabled || undefined}>
      <summary>
        Attach metrics context {metricsEnabled ? `(${metricIds.length} selected)` : '(optional)'}
      </summary>
      <CheckField
        label="Include metrics snapshots"
        checked={metricsEnabled}
        disabled={catalog.length === 0}
        onChange={on => onChange({ ...draft, metricsEnabled: on })}
      />
      {catalog.length === 0 && (
        <Link to="/settings/integrations?open=company-mcp" className={styles.link}>
          Connect a metrics source
        </Link>
      )}
      {metricsEnabled &&
        groups.map(group => (
          <fieldset key={group}>
            <legend className={styles.caption}>{group}</legend>
            {catalog
              .filter(metric => metric.group === group)
              .map(({ id, label }) => (
                <CheckField
                  key={id}
                  label={label}
                  checked={metricIds.includes(id)}
                  onChange={on => tick(id, on)}
                />
              ))}
          </fieldset>
        ))}
    </details>
  )
}
