import type { CreativeRun } from '@quorvane/api-server'
import { type CreativePolicy, money } from '@quorvane/operating-contracts'
import { Button } from '../../../components/Button.tsx'
import { CheckField } from '../../../components/fields/choices.tsx'
import { Field } from '../../../components/fields/Field.tsx'
import { MoneyField } from '../../../components/fields/MoneyField.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { Section } from '../../../components/Section.tsx'
import { Toned } from '../../../components/Toned.tsx'
import type { CreativeRunActions } from '../../../data/creative-runs.data.ts'
import { useFailure } from '../../../data/drafts/late-failure.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { formatDateTime } from '../../../lib/dates.ts'
import { failureMessage } from '../../../lib/errors.ts'
import styles from './production.module.css'

const MODELS = ['seedance-2.5', 'seedance-2.0-fast']
const SEVEN_DAYS = 604_800_000

interface Props {
  run: CreativeRun
  policy: CreativePolicy | null
  actions: CreativeRunActions
}

/** One yes for all paid takes of this brief, within limits. Give it the policy's revision as its key. */
export function RunAllowance({ run, policy, actions }: Props) {
  const [error, setError] = useFailure(`allowance ${run.id}`)
  const { authorization, pendingAllowances } = run
  const isBounded = policy?.mode === 'bounded_task'
  const isActive = authorization?.status === 'Approved' || authorization?.status === 'Executed'
  if (!isBounded && !pendingAllowances.length && !authorization) return null
  async function attempt(work: Promise<unknown>, fallback: string) {
    setError(null)
    try {
      await work
      return true
    } catch (cause) {
      setError(failureMessage(cause, fallback))
      return false
    }
  }
  return (
    <Section label="Task allowance">
      <div className={styles.allowance}>
        <p className={styles.quiet}>Approve multiple generations for this brief within the limits below.</p>
        {authorization && isActive && (
          <div className={styles.buttons}>
            <Toned tone="ok">
              {`Approved: up to ${money(authorization.allowance.maxCostCents, 'USD')} across ${authorization.allowance.maxAttempts} attempts, expiring ${formatDateTime(authorization.allowance.expiresAt)}.`}
            </Toned>
            <Button
              size="small"
              disabled={actions.busy}
              onClick={() =>
                void attempt(
                  actions.revokeAllowance(authorization.id),
                  'The allowance changed. Reload this run.',
                )
              }
            >
              Revoke allowance
            </Button>
          </div>
        )}
        {authorization && !isActive && <p>The previous allowance is no longer active.</p>}
        {pendingAllowances.map(({ id, hash, allowance }) => {
          const decide = (decision: 'approve' | 'reject') =>
            void attempt(
              actions.decide(id, decision, hash),
              'The allowance changed. Reload and review it again.',
            )
          return (
            <div key={id} className={styles.request}>
              <b>Awaiting owner approval</b>
              <p>
                {`Up to ${money(allowance.maxCostCents, 'USD')} across ${allowance.maxAttempts} attempts · ${allowance.allowedModels.join(', ')} · ${allowance.referenceMediaIds.length} pinned references · expires ${formatDateTime(allowance.expiresAt)}`}
              </p>
              {!isBounded && (
                <p className={styles.error}>
                  Bounded production is off in Settings, so this request can't be approved.
                </p>
              )}
              <div className={styles.buttons}>
                <Button
                  variant="primary"
                  disabled={actions.busy || !isBounded || policy?.paused}
                  onClick={() => decide('approve')}
                >
                  Approve this allowance
                </Button>
                <Button disabled={actions.busy} onClick={() => decide('reject')}>
                  Reject
                </Button>
              </div>
            </div>
          )
        })}
        {isBounded && !isActive && !pendingAllowances.length && (
          <NewAllowance
            run={run}
            policy={policy}
            busy={actions.busy}
            onPropose={allowance =>
              attempt(actions.proposeAllowance(allowance), 'The allowance could not be proposed.')
            }
          />
        )}
        {policy?.paused && <p className={styles.error}>New creative spending is paused in Settings.</p>}
        {error && (
          <p role="alert" className={styles.error}>
            {error}
          </p>
        )}
      </div>
    </Section>
  )
}

interface Entered {
  maxCostCents: number | null
  maxAttempts: number
  allowedModels: string[]
}
/** Until they are changed, the values follow the policy. */
const allowances = ownDrafts<Partial<Entered>>('qv:allowance')

function NewAllowance(props: {
  run: CreativeRun
  policy: CreativePolicy
  busy: boolean
  onPropose(allowance: Parameters<CreativeRunActions['proposeAllowance']>[0]): Promise<boolean>
}) {
  const { run, policy, busy, onPropose } = props
  const { brief } = run
  const draft = useOwnDraft(allowances, `${run.id} ${policy.revision}`)
  const entered: Entered = {
    maxCostCents: policy.defaultTaskLimitCents,
    maxAttempts: policy.maxAttempts,
    allowedModels: MODELS.slice(0, 1),
    ...draft.value,
  }
  const { maxCostCents, maxAttempts, allowedModels } = entered
  const change = (fields: Partial<Entered>) => draft.write({ ...draft.value, ...fields })
  const isProposable =
    !policy.paused &&
    maxCostCents !== null &&
    maxCostCents > 0 &&
    maxCostCents <= policy.defaultTaskLimitCents &&
    Number.isInteger(maxAttempts) &&
    maxAttempts > 0 &&
    maxAttempts <= policy.maxAttempts &&
    allowedModels.length > 0
  return (
    <form
      className={styles.allowance}
      onSubmit={event => {
        event.preventDefault()
        if (!isProposable || busy) return
        const sent = draft.capture()
        void onPropose({
          version: 1,
          scope: 'run',
          subjectId: run.id,
          subjectVersionId: run.briefVersionId,
          maxCostCents,
          maxAttempts,
          allowedModels,
          referenceMediaIds: brief.referenceMediaIds,
          referenceHashes: brief.referenceHashes,
          formatVersionIds: brief.formatVersionId ? [brief.formatVersionId] : [],
          expiresAt: new Date(Date.now() + SEVEN_DAYS).toISOString(),
        }).then(isProposed => isProposed && sent.clearIfUnchanged())
      }}
    >
      <div className={styles.pair}>
        <Field label="Maximum cost, USD">
          {({ id }) => (
            <MoneyField
              id={id}
              ariaLabel="Maximum cost, USD"
              currency="USD"
              valueCents={maxCostCents}
              onChange={maxCostCents => change({ maxCostCents })}
            />
          )}
        </Field>
        <TextField
          label="Maximum attempts"
          type="number"
          min={1}
          max={policy.maxAttempts}
          step={1}
          value={maxAttempts || ''}
          onChange={event => change({ maxAttempts: Number(event.target.value) })}
        />
      </div>
      <fieldset className={styles.models}>
        <legend>Allowed models</legend>
        {MODELS.map(model => (
          <CheckField
            key={model}
            label={model}
            checked={allowedModels.includes(model)}
            onChange={checked =>
              change({
                allowedModels: checked
                  ? [...allowedModels, model]
                  : allowedModels.filter(one => one !== model),
              })
            }
          />
        ))}
      </fieldset>
      <p className={styles.quiet}>
        References come from the saved brief. The allowance expires in seven days.
      </p>
      <div className={styles.buttons}>
        <Button type="submit" disabled={!isProposable || busy}>
          Propose task allowance
        </Button>
      </div>
    </form>
  )
}
