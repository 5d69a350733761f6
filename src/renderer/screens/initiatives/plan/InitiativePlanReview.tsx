import { payloadOf } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { useParams } from 'react-router'
import { Chip } from '../../../components/Chip.tsx'
import { DecisionFooter } from '../../../components/DecisionFooter.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { ExactText } from '../../../components/markdown/ExactText.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { SeenText } from '../../../components/SeenText.tsx'
import { useDecisionQueue } from '../../../data/decisions.data.ts'
import { counted } from '../../../lib/counted.ts'
import styles from './InitiativePlanReview.module.css'
import { laneOf, PLAN_DECIDED, PLAN_WORDS, type PlanProposal, type PlanText, plansOf } from './plan-words.ts'

/** The whole plan as it would be approved, on a page of its own. */
export function InitiativePlanReview() {
  const { missionId = '', actionId = '' } = useParams()
  return <PlanReview key={actionId} missionId={missionId} actionId={actionId} />
}

function PlanReview({ missionId, actionId }: { missionId: string; actionId: string }) {
  const queue = useDecisionQueue(`plan ${actionId}`)
  const item = queue.all.find(one => one.id === actionId && one.missionId === missionId)
  const back = { to: `/initiatives/${encodeURIComponent(missionId)}`, label: 'Back to initiative' }
  const proposal = item && payloadOf(item.action, 'approve_initiative_plan')
  const mark = queue.decided.get(actionId)
  const decided = mark && PLAN_DECIDED[mark]

  if (!item || !proposal)
    return (
      <div className={styles.review}>
        <TopBar back={back} title="Plan review" />
        <div className={styles.instead}>
          {queue.loadError ? (
            <>
              <h2>Plan review could not load</h2>
              <Failed error={queue.loadError} retry={queue.retry} />
            </>
          ) : queue.loading ? (
            <LoadingIndicator label="Loading plan review…" />
          ) : (
            <>
              <h2>Plan review closed</h2>
              <p>
                {decided ??
                  'This plan has already been accepted, revised, rejected or superseded. Its decision is in the Initiative’s Decisions view.'}
              </p>
            </>
          )}
        </div>
      </div>
    )

  const children = plansOf(proposal).length - 1
  return (
    <div className={styles.review}>
      <TopBar back={back} title={proposal.initiativeTitle}>
        <Chip tone="amb">Plan review</Chip>
        <span className={styles.stamp}>
          Brief {proposal.briefStamp} · 1 canonical · {counted(children, 'child plan')}
        </span>
      </TopBar>
      <Plans proposal={proposal} />
      <footer className={styles.foot}>
        <DecisionFooter
          actionId={item.id}
          words={{
            ...PLAN_WORDS,
            hint: `Review the canonical plan and ${counted(children, 'child sub-plan')}`,
            askRevision: 'Describe what must change in the parent plan or child sub-plans',
          }}
          decided={decided}
          deciding={queue.deciding}
          onAccept={() => queue.approve(item.id)}
          onRevise={reason => queue.revise(item.id, reason)}
          onReject={reason => queue.reject(item.id, reason)}
        />
        {queue.error && (
          <p role="alert" className={styles.error}>
            {queue.error}
          </p>
        )}
      </footer>
    </div>
  )
}

function Plans({ proposal }: { proposal: PlanProposal }) {
  const [selected, setSelected] = useState<string | null>(null)
  const { target, closeCondition } = proposal.contract
  const plans = plansOf(proposal)
  const plan = plans.find(one => one.id === selected) ?? plans[0]
  return (
    <div className={styles.page}>
      <p className={styles.intro}>
        Accepting moves this exact parent plan and its listed child sub-plans into Execute.
      </p>
      <div className={styles.columns}>
        <aside className={styles.side}>
          <Section label="Plan hierarchy">
            {plans.map(one => (
              <button
                key={one.id}
                type="button"
                aria-pressed={one === plan}
                data-child={one.role === 'subplan' || undefined}
                className={styles.entry}
                onClick={() => setSelected(one.id)}
              >
                <small>{one.role === 'canonical' ? 'Canonical' : (laneOf(one) ?? 'Sub-plan')}</small>
                <SeenText prose text={one.title} />
              </button>
            ))}
          </Section>
          <Section label="Outcome contract">
            <p>
              <SeenText prose text={target} />
            </p>
          </Section>
          <Section label="Close when">
            <p>
              <SeenText prose text={closeCondition} />
            </p>
          </Section>
        </aside>
        {plan && <PlanPage plan={plan} />}
      </div>
    </div>
  )
}

const PlanPage = ({ plan }: { plan: PlanText }) => (
  <article className={styles.plan}>
    <header className={styles.planHead}>
      <b>{plan.role === 'canonical' ? 'Canonical initiative plan' : `${laneOf(plan) ?? 'Child'} sub-plan`}</b>
      <code>
        {plan.contentHash.slice(0, 10)} · {plan.briefStamp}
      </code>
    </header>
    <ExactText md={plan.content} />
  </article>
)
