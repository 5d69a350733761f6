import { type CreativePolicy, money } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { CheckField, RadioField } from '../../components/fields/choices.tsx'
import { Field } from '../../components/fields/Field.tsx'
import { MoneyField } from '../../components/fields/MoneyField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { RevisionConflict } from '../../components/RevisionConflict.tsx'
import { Section } from '../../components/Section.tsx'
import { Toned } from '../../components/Toned.tsx'
import { useCreativePolicy, useCreativePolicyActions } from '../../data/creative.data.ts'
import { compared } from '../../data/drafts/compared.ts'
import { recordDrafts, useRecordEditor } from '../../data/drafts/record-editor.ts'
import styles from './CreativeProduction.module.css'
import settings from './Settings.module.css'

const MODES = [
  {
    value: 'per_generation',
    label: 'Approve each generation',
    hint: 'Review the exact prompt and estimated price before every paid request.',
  },
  {
    value: 'bounded_task',
    label: 'Approved task allowance',
    hint: 'Approve a separate allowance for one saved brief. The agent may revise within its models, references, attempt count, expiry and cost cap.',
  },
] as const

export function CreativeProduction() {
  const { policy, loading, error, retry } = useCreativePolicy()
  return (
    <div className={settings.general}>
      <PageTitle
        title="Creative production"
        sub="Choose how paid video generation is approved for this workspace."
      />
      {policy ? (
        <PolicyForm policy={policy} readError={error} />
      ) : loading ? (
        <LoadingIndicator label="Loading creative settings…" />
      ) : (
        <Failed error={error ?? 'Creative settings are unavailable.'} retry={retry} />
      )}
    </div>
  )
}

const isBounded = ({ mode, defaultTaskLimitCents: task, dailyLimitCents: day }: CreativePolicy) =>
  mode === 'per_generation' || (task > 0 && day !== null && day >= task)

/** In the words of the form. */
const written = (policy: CreativePolicy) => ({
  'Paid generation approval': MODES.find(({ value }) => value === policy.mode)!.label,
  'Task limit': money(policy.defaultTaskLimitCents, 'USD'),
  'Daily limit': policy.dailyLimitCents === null ? 'None' : money(policy.dailyLimitCents, 'USD'),
  'Maximum attempts per task': policy.maxAttempts,
  'Pause new spending': policy.paused,
})

const drafts = recordDrafts<CreativePolicy>('qv:creative-policy')

function PolicyForm({ policy, readError }: { policy: CreativePolicy; readError: string | null }) {
  const { busy, save } = useCreativePolicyActions()
  const asRecord = (document: CreativePolicy) => ({ id: 'policy', document })
  const editor = useRecordEditor({
    drafts,
    draftId: null,
    record: asRecord(policy),
    start: policy,
    fallback: 'Settings changed. Reload and try again.',
    save: async document => asRecord(await save(document)),
  })
  const { document: draft, change, newer, error } = editor
  const [savedRevision, setSavedRevision] = useState<number | null>(null)
  const isValid = isBounded(draft)
  const canSave = isValid && editor.isDirty && newer === null

  async function submit() {
    setSavedRevision(null)
    const saved = await editor.save()
    if (saved) setSavedRevision(saved.document.revision)
  }
  return (
    <form
      className={styles.form}
      onSubmit={event => {
        event.preventDefault()
        if (canSave && !busy) void submit()
      }}
    >
      <RadioField
        label="Paid generation approval"
        options={MODES}
        value={draft.mode}
        onChange={mode => change({ mode })}
      />
      <Section label="Spending limits">
        <p className={styles.quiet}>
          Committed estimate counts submitted work. Reserved spend adds provider requests that have not
          settled yet. Actual usage appears once the provider reports it and can differ from the estimate.
        </p>
        <div className={styles.limits}>
          <Field label="Task limit, USD">
            {({ id }) => (
              <MoneyField
                id={id}
                ariaLabel="Task limit, USD"
                currency="USD"
                valueCents={draft.defaultTaskLimitCents}
                onChange={cents => change({ defaultTaskLimitCents: cents ?? 0 })}
              />
            )}
          </Field>
          <Field label="Daily limit, USD">
            {({ id }) => (
              <MoneyField
                id={id}
                ariaLabel="Daily limit, USD"
                currency="USD"
                valueCents={draft.dailyLimitCents}
                onChange={dailyLimitCents => change({ dailyLimitCents })}
              />
            )}
          </Field>
          <TextField
            label="Maximum attempts per task"
            type="number"
            min={1}
            max={30}
            step={1}
            value={draft.maxAttempts}
            onChange={event =>
              change({ maxAttempts: Math.min(30, Math.max(1, Math.trunc(Number(event.target.value)))) })
            }
          />
        </div>
        {!isValid && (
          <p role="alert" className={styles.error}>
            Set a positive task limit and a daily limit at least as large.
          </p>
        )}
      </Section>
      <CheckField
        label="Pause new spending"
        hint="Submitted work still finishes. Nothing new starts while paused."
        checked={draft.paused}
        onChange={paused => change({ paused })}
      />
      <p className={styles.quiet}>A new approval mode applies only to future requests.</p>
      {newer && (
        <RevisionConflict
          {...compared({ mine: written(newer.mine), theirs: written(newer.theirs) })}
          busy={busy}
          onKeepMine={editor.keepMine}
          onTakeTheirs={editor.takeLatest}
        >
          These settings changed while you were editing. Your changes are still here.
        </RevisionConflict>
      )}
      {(error ?? readError) && (
        <p role="alert" className={styles.error}>
          {error ?? readError}
        </p>
      )}
      <div className={styles.actions}>
        <Button type="submit" variant="primary" disabled={!canSave} busy={busy} busyLabel="Saving…">
          Save creative settings
        </Button>
        {savedRevision === policy.revision && (
          <span role="status">
            <Toned tone="ok">Creative settings saved.</Toned>
          </span>
        )}
      </div>
    </form>
  )
}
