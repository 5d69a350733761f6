import { useState } from 'react'
import { Link } from 'react-router'
import { Chip } from '../../../components/Chip.tsx'
import { DecisionCard } from '../../../components/DecisionCard.tsx'
import { DecisionFooter } from '../../../components/DecisionFooter.tsx'
import { SeenText } from '../../../components/SeenText.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import type { DecisionMark } from '../../../data/decisions.data.ts'
import type { PlanReading } from '../room/overlays.ts'
import { PlanExcerpt, ReadWhole } from './PlanExcerpt.tsx'
import styles from './plan.module.css'
import { PLAN_DECIDED, PLAN_WORDS, type PlanProposal, planLabel, plansOf } from './plan-words.ts'
import { planPage, readingOf } from './proposed-reading.ts'

const WORDS = {
  ...PLAN_WORDS,
  hint: 'Accept moves the Initiative to Execute.',
  askRevision: 'What must change in the plan or its sub-plans',
}

export interface PlanApprovalCardProps {
  actionId: string
  missionId: string
  proposal: PlanProposal
  decided: DecisionMark | undefined
  deciding: boolean
  onAccept(actionId: string): void
  onRevise(actionId: string, reason: string): void
  onReject(actionId: string, reason?: string): void
  onRead(reading: PlanReading): void
}

/** The finished plan, decided in the midst of the conversation that made it. */
export function PlanApprovalCard(props: PlanApprovalCardProps) {
  const { actionId, missionId, proposal, decided, deciding, onAccept, onRevise, onReject, onRead } = props
  const { initiativeTitle, contract } = proposal
  const plans = plansOf(proposal)
  const [chosen, setChosen] = useState(0)
  const position = chosen < plans.length ? chosen : 0
  const plan = plans[position]
  const page = planPage(missionId, actionId)
  const read = () => plan && onRead(readingOf(missionId, actionId, plan, position))
  return (
    <DecisionCard
      waits
      aria-label="Plan awaiting your approval"
      title="Plan"
      about={initiativeTitle}
      mark={
        <>
          <Chip tone="amb">Awaiting your approval</Chip>
          <Link to={page} className={styles.link}>
            Full page
          </Link>
        </>
      }
    >
      <div className={styles.body}>
        <p>
          <span className={styles.label}>Target: </span>
          <SeenText prose text={contract.target} />
        </p>
        <p>
          <span className={styles.label}>Close when: </span>
          <SeenText prose text={contract.closeCondition} />
        </p>
      </div>
      {plans.length > 1 && (
        <Tabs
          look="switch"
          label="Plans"
          tabs={plans.map((one, index) => ({ value: String(index), label: planLabel(one, index) }))}
          value={String(position)}
          onChange={value => setChosen(Number(value))}
        />
      )}
      {plan && (
        <div className={styles.body}>
          {plan.role === 'subplan' && (
            <b>
              <SeenText prose text={plan.title} />
            </b>
          )}
          <PlanExcerpt content={plan.content} onRead={read} />
          <ReadWhole thing="plan" onRead={read} />
        </div>
      )}
      <DecisionFooter
        actionId={actionId}
        words={WORDS}
        decided={decided && PLAN_DECIDED[decided]}
        deciding={deciding}
        onAccept={() => onAccept(actionId)}
        onRevise={reason => onRevise(actionId, reason)}
        onReject={reason => onReject(actionId, reason)}
      />
    </DecisionCard>
  )
}
