import type { CreativeRun } from '@quorvane/api-server'
import { type CreativePolicy, money } from '@quorvane/operating-contracts'
import { Button } from '../../../components/Button.tsx'
import { Section } from '../../../components/Section.tsx'
import { useCreativeLibrary } from '../../../data/creative.data.ts'
import type { CreativeRunActions } from '../../../data/creative-runs.data.ts'
import { ConnectFal } from '../ConnectFal.tsx'
import styles from './production.module.css'

/** Paid takes that wait for their own yes. */
export function PaidRequests(props: {
  run: CreativeRun
  policy: CreativePolicy | null
  actions: CreativeRunActions
}) {
  const { run, policy, actions } = props
  const { needsFal } = useCreativeLibrary()
  if (!run.pendingActions.length) return null
  const canApprove = policy?.mode === 'per_generation' && !policy.paused
  return (
    <Section label="Review paid generation" name="Generation approvals">
      {policy?.mode !== 'per_generation' && (
        <p>Approve-each-generation mode must be active in Settings to use these requests.</p>
      )}
      {policy?.paused && <p className={styles.error}>New spending is paused in Settings.</p>}
      {needsFal && (
        <p>
          <ConnectFal />
        </p>
      )}
      {run.pendingActions.map(({ id, hash, request, quote }) => (
        <article key={id} className={styles.request}>
          <header>
            <b>{request.title}</b>
            <span>{money(quote.estimatedCostCents, 'USD')} estimated</span>
          </header>
          <p className={styles.written}>{request.prompt}</p>
          <div className={styles.buttons}>
            <Button
              variant="primary"
              aria-label={`Approve ${request.title}`}
              disabled={actions.busy || !canApprove}
              onClick={() => actions.decide(id, 'approve', hash).catch(() => {})}
            >
              Approve this request
            </Button>
            <Button
              disabled={actions.busy}
              onClick={() => actions.decide(id, 'reject', hash).catch(() => {})}
            >
              Reject
            </Button>
          </div>
        </article>
      ))}
    </Section>
  )
}
