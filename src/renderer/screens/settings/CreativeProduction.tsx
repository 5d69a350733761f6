import type { CreativePolicy } from '@quorvane/operating-contracts'
import { useEffect, useRef, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { CheckField, RadioField } from '../../components/fields/choices.tsx'
import { Field } from '../../components/fields/Field.tsx'
import { MoneyField } from '../../components/fields/MoneyField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { Toned } from '../../components/Toned.tsx'
import { useCreativePolicy, useCreativePolicyActions } from '../../data/creative.data.ts'
import { failureMessage } from '../../lib/errors.ts'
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

function PolicyForm({ policy, readError }: { policy: CreativePolicy; readError: string | null }) {
  const [draft, setDraft] = useState(policy)
  const [error, setError] = useState<string | null>(null)
  const [saved, setSaved] = useState(false)
  const { busy, save } = useCreativePolicyActions()
  const saving = useRef(false)
  useEffect(() => {
    setDraft(policy)
    // The reading that follows the founder's own save leaves the note in its place.
    if (!saving.current) setSaved(false)
  }, [policy])
  const change = (fields: Partial<CreativePolicy>) => setDraft({ ...draft, ...fields })
  const isValid = isBounded(draft)
  const isChanged = JSON.stringify(draft) !== JSON.stringify(policy)

  async function submit() {
    setError(null)
    setSaved(false)
    saving.current = true
    try {
      await save(draft)
      setSaved(true)
    } catch (cause) {
      setError(failureMessage(cause, 'Settings changed. Reload and try again.'))
    } finally {
      saving.current = false
    }
  }
  return (
    <form
      className={styles.form}
      onSubmit={event => {
        event.preventDefault()
        if (isValid && isChanged && !busy) void submit()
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
      {(error ?? readError) && (
        <p role="alert" className={styles.error}>
          {error ?? readError}
        </p>
      )}
      <div className={styles.actions}>
        <Button
          type="submit"
          variant="primary"
          disabled={!isValid || !isChanged}
          busy={busy}
          busyLabel="Saving…"
        >
          Save creative settings
        </Button>
        {saved && (
          <span role="status">
            <Toned tone="ok">Creative settings saved.</Toned>
          </span>
        )}
      </div>
    </form>
  )
}
